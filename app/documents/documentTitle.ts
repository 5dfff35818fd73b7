import type { Project } from '../../model/documents/project'
import { ProjectType } from '../../model/documents/projectType'
import { res } from '../core/texts/texts'

/** What a document is called where others stand beside it: the number of an estimate or invoice alone says nothing. */
export function documentTitle({ typeId, customType, name }: Pick<Project, 'typeId' | 'customType' | 'name'>) {
  const kind = typeId === ProjectType.Invoice ? 'MENU.INVOICE' : typeId === ProjectType.Estimate && 'MENU.ESTIMATE'
  return name && kind ? `${customType || res(kind)} ${name}` : name
}

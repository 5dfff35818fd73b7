import type { Project } from '../../model/documents/project'
import { ProjectType } from '../../model/documents/projectType'
import { res } from '../core/texts/texts'

/** Returns the name of a document for mixed lists, where a number alone would say too little: "Invoice 12". Jobs keep their name. */
export function documentTitle({ typeId, customType, name }: Pick<Project, 'typeId' | 'customType' | 'name'>) {
  const kind = typeId === ProjectType.Invoice ? 'MENU.INVOICE' : typeId === ProjectType.Estimate && 'MENU.ESTIMATE'
  return name && kind ? `${customType || res(kind)} ${name}` : name
}

import { ProjectType } from '../../model/documents/projectType'
import { ItemAccess } from '../../model/documents/productItem'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import { elementsOfLines, newForm } from '../../model/forms/templateDesign'
import { askDialog } from '../core/dialogs/dialogs'
import { underWait } from '../core/dialogs/waits'
import { res } from '../core/texts/texts'
import { handleCustomItemError } from '../products/customItemActions'
import TemplateName from './TemplateName.vue'
import { templateStore } from './templateStore'

/** Creates a template from the lines of a document. The user enters its name. */
export function showTemplateBuilder({ items }: { items?: ShoppingItem[] | null }) {
  const store = templateStore()
  const project = { typeId: ProjectType.Form, design: newForm(elementsOfLines(items)) }
  const item = { accessRight: ItemAccess.User }

  /** Returns whether the template was stored; if not, the user can change the name and try again. */
  async function create(name: string) {
    project.design.name = name
    try {
      await underWait(() => store.save(Object.assign(project, { name }), item))
      return true
    } catch (failure) {
      handleCustomItemError(failure)
      return false
    }
  }
  return askDialog(TemplateName, { title: res('BD.TEMPLATEBUILDER'), props: { create } })
}

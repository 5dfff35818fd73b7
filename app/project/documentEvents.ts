import type { Project } from '../../model/documents/project'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import type { FormElement } from '../../model/forms/formElement'

declare module '../core/events' {
  interface Events {
    /** Asks for the name of a section and adds it to the document that is shown. */
    'create-a-section': void
    /** Opens a line in the entry of items. */
    'edit-item': { item: ShoppingItem, projectId?: number | string | null, returnUrl?: string }
    /** Opens a section or form of a document. */
    'open-element': { project: Project, elementId: FormElement['id'] }
  }
}

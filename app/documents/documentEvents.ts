import type { Project } from '../../model/documents/project'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import type { FormElement } from '../../model/forms/formElement'

/** A template to be filled in, or the element of a document that gets new answers. */
export interface TemplateRequest {
  /** The document that it becomes a part of. */
  home?: Project | null
  /** "element" is an empty section. */
  templateId?: number | string | null
  elementId?: FormElement['id']
  /** The business that a request from the form goes to. */
  businessId?: number | string | null
  /** Without the lines that come of it. */
  hideItems?: boolean
  hideAdd?: boolean
  hideName?: boolean
}

/** What the user has filled in, and the element that it became in the document. */
export interface FilledTemplate { element?: FormElement, template: Project }

declare module '../core/events' {
  interface Events {
    /** Asks for the name of a section and adds it to the document that is shown. */
    'create-a-section': void
    /** Opens a line in the entry of items. */
    'edit-item': { item: ShoppingItem, projectId?: number | string | null, returnUrl?: string }
    /** Opens a section or form of a document. */
    'open-element': { project: Project, elementId: FormElement['id'] }
    'show-template': TemplateRequest & { answer: (filled?: FilledTemplate) => void }
  }
}

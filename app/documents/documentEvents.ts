import type { Project } from '../../model/documents/project'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import type { FormElement } from '../../model/forms/formElement'

/** A request to fill in a template, or to change the answers of an element that is already in a document. */
export interface TemplateRequest {
  /** The document that gets the filled template. */
  home?: Project | null
  /** "element" stands for an empty section. */
  templateId?: number | string | null
  elementId?: FormElement['id']
  /** The business that receives the filled form as a request. */
  businessId?: number | string | null
  /** Hides the lines that the template calculates. */
  hideItems?: boolean
  hideAdd?: boolean
  hideName?: boolean
}

/** The filled template, and the element that was made from it in the document. */
export interface FilledTemplate { element?: FormElement, template: Project }

declare module '../core/events' {
  interface Events {
    /** Asks for the name of a new section and adds the section to the open document. */
    'create-a-section': void
    /** Opens a line for editing. */
    'edit-item': { item: ShoppingItem, projectId?: number | string | null, returnUrl?: string }
    /** Opens a section or form of a document. */
    'open-element': { project: Project, elementId: FormElement['id'] }
    'show-template': TemplateRequest & { answer: (filled?: FilledTemplate) => void }
  }
}

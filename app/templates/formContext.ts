import { inject, type InjectionKey } from 'vue'
import type { Project } from '../../model/documents/project'
import { ElementType } from '../../model/forms/elementType'
import type { FormElement } from '../../model/forms/formElement'
import { analyticsService } from '../core/device/analytics'
import { debounceRunner } from '../core/records/debounceRunner'
import type { PageWait } from '../images/pageWait'

/** Props of a form, which all of its questions can read. */
export interface FormProps {
  /** The document or template that contains the form. */
  project?: Project | null
  /** The whole form, if `element` is only a part of it. */
  design?: FormElement | null
  /** The form, section or question to draw. Answers are written into it. */
  element?: FormElement | null
  /** Hides the names of forms and sections. */
  hideName?: boolean
  /** Shows the answers as text, and omits unanswered questions. */
  readOnly?: boolean
  /** On a printed page: delays printing until the pictures are loaded. */
  wait?: PageWait | null
  /** In the template editor: stores a new template before its first picture is added. */
  ensureStored?: () => Promise<unknown>
  /** The event `change`: an answer has changed. Callers wait for the returned promise if the answer must be stored first. */
  onChange?: (element: FormElement) => unknown
}

export const formKey: InjectionKey<FormProps> = Symbol('form')

/** Returns the form around a question, and a function that reports a changed answer. */
export function useForm() {
  const form = inject(formKey)!
  /** Sends an answer to the statistics one second after the last key. Free text is never included. */
  const counting = debounceRunner(1000)
  function count({ id, propName, __type, value, values }: FormElement) {
    const answer = __type === ElementType.Text ? null : value ?? values?.join()
    analyticsService.sendEvent('element', `${id}: ${propName} = ${answer ?? ''}`)
  }

  function elementChanged(element: FormElement) {
    counting.run(() => count(element))
    return form.onChange?.(element)
  }
  return { form, elementChanged }
}

import { inject, type InjectionKey } from 'vue'
import type { Project } from '../../model/documents/project'
import { ElementType } from '../../model/forms/elementType'
import type { FormElement } from '../../model/forms/formElement'
import { analyticsService } from '../core/device/analytics'
import { debounceRunner } from '../core/records/debounceRunner'
import type { PageWait } from '../images/pageWait'

/** What a form is told by its screen. */
export interface FormProps {
  /** The document or template that holds the form. */
  project?: Project | null
  /** The root, when `element` is a part of it. */
  design?: FormElement | null
  /** What is drawn: a form, a section or a single question. Answers are written into it. */
  element?: FormElement | null
  /** Without the names of forms and sections. */
  hideName?: boolean
  /** The answers stand as text, and what has none falls away. */
  readOnly?: boolean
  /** Of a printed page: held until the pictures are there. */
  wait?: PageWait | null
  /** Of a template that is being written: stores it before it gets its first picture. */
  ensureStored?: () => Promise<unknown>
  /** The event `change`: an element was answered. What its listener answers is awaited where something must be stored first. */
  onChange?: (element: FormElement) => unknown
}

export const formKey: InjectionKey<FormProps> = Symbol('form')

/** The form around a question, and how the question tells its answer. */
export function useForm() {
  const form = inject(formKey)!
  /** The statistics count an answer once it is typed, not each key. Free text is never sent along. */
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

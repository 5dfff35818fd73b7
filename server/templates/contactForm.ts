import { ProjectType } from '../../model/documents/projectType'
import { ElementActionType, ElementType } from '../../model/forms/elementType'
import type { FormElement } from '../../model/forms/formElement'
import { newForm } from '../../model/forms/templateDesign'
import { translate, type Language } from '../core/texts'

const { Text, Address, Action } = ElementType
const [longText, emailText] = [1, 2]

/** Returns the form for visitors who write to a business. The server's settings can name another template instead. */
export function contactForm(language: Language) {
  // The answers are found by `propName`, which is the same in all languages.
  const field = (propName: string, name: string, more: Partial<FormElement> = {}): FormElement =>
    ({ id: 0, __type: Text, propName, customPropName: true, name, visible: true, ...more })
  const questions = [
    field('name', translate(language, 'yourName'), { mandatory: true }),
    field('email', translate(language, 'email'), { mandatory: true, format: emailText }),
    field('phone', translate(language, 'phone')),
    field('message', translate(language, 'yourWish'), { mandatory: true, format: longText }),
    field('address', translate(language, 'address'), { __type: Address }),
    field('send', translate(language, 'send'), { __type: Action, action: ElementActionType.SendBidRequest }),
  ]
  const design = { ...newForm(questions.map((question, order) => ({ ...question, order }))), id: 0, name: translate(language, 'contactRequest') }
  return { typeId: ProjectType.Form, items: [], tax: {}, design }
}

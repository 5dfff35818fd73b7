import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { ElementType } from '../../model/forms/elementType'
import { buildData } from '../../model/forms/formData'
import type { FormElement } from '../../model/forms/formElement'
import { calculateForm } from './calculation'
import { scriptRunner } from './scriptRunner'

const { Form, Numeric, SingleChoice, MultipleChoice, Checkbox, Info, Item } = ElementType
const run = scriptRunner()

/** Returns the template that the examples of the guide are written for. */
function formOf(names: string[], script: string): FormElement {
  const choices = ['1', '2'].map((id) => ({ id, label: id }))
  const elements: Partial<FormElement>[] = [
    { __type: Numeric, value: 4 }, { __type: Numeric, value: 6 }, { __type: SingleChoice, choices, value: '2' },
    { __type: MultipleChoice, choices, values: ['1', '2'] }, { __type: Checkbox, value: true }, { __type: Info, visible: false },
    { __type: Item, quantity: 1, price: 40, visible: true },
  ]
  const children = elements.map((element, index) => ({ __type: Info, ...element, name: names[index] }))
  const form: FormElement = { id: 1, __type: Form, script, children }
  buildData(form)
  return form
}

test.each([
  ['en', ['Width', 'Length', 'Wood', 'Railing', 'Stairs', 'Note', 'Delivery']],
  ['fr', ['Largeur', 'Longueur', 'Bois', 'Rampe', 'Escalier', 'Note', 'Livraison']],
  ['es', ['Ancho', 'Largo', 'Madera', 'Baranda', 'Escalera', 'Nota', 'Entrega']],
])('the examples in the script guide give the results that it describes: %s', async (language, names) => {
  const guide = await readFile(new URL(`../../app/templates/guide/${language}.md`, import.meta.url), 'utf8')
  const lines: (number | null | undefined)[][][] = []
  for (const [, script] of guide.matchAll(/```lua\n(.*?)```/gs)) {
    const form = formOf(names, script)
    const found = await calculateForm(form, {
      run: (text, data) => run('me', text, data),
      find: async (selector) => [{ label: selector, value: { estimatedUnitPrice: 14 } }],
    })
    lines.push(found.map(({ line }) => [Math.round(line.inputQuantity! * 10) / 10, line.customPrice]))
    if (script.includes('visible')) expect(form.children![5]).toMatchObject({ visible: true, text: expect.stringContaining('3 m') })
  }
  const delivery = [1, 40]
  expect(lines).toEqual([
    [delivery, [26.4, 45]], [delivery, [6, 18], [6, 60]], [delivery, [19.7, 9]], [delivery, [12, 14]],
    [delivery, [1, 80], [1, 225], [1, 225]], [delivery, [1, 740]], [[2, 40]],
  ])
})

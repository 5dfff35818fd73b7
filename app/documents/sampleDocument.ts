import { ElementKind } from '../../model/documents/elementKind'
import type { Project } from '../../model/documents/project'
import { ShoppingItemOp, type ShoppingItem } from '../../model/documents/shoppingItem'
import { ElementType } from '../../model/forms/elementType'
import type { FormElement } from '../../model/forms/formElement'

const section = (elementId: number, groupName: string, kind: number = ElementKind.Custom): ShoppingItem =>
  ({ id: elementId, productId: 0, elementId, groupName, order: 0, itemSubGroupLevels: [2000 + kind] })

let lastId = 100
const line = (elementId: number, name: string, customQuantity: number, price: number | null, more?: Partial<ShoppingItem>): ShoppingItem =>
  ({ id: ++lastId, productId: 1, elementId, name, customQuantity, customPrice: price, price, order: lastId, ...more })

const checklist: FormElement = {
  id: 4, __type: ElementType.Form, name: 'Before we leave', order: 4, visible: true,
  children: [
    { id: 41, __type: ElementType.Checkbox, name: 'The gutters were rinsed', visible: true, order: 1, value: true },
    { id: 42, __type: ElementType.Text, name: 'What the client asked for', visible: true, order: 2 },
  ],
}

/** Returns a sample estimate for the page of controls. */
export const sample = (): Project => ({
  id: 2034, appVersion: 1.702, requestDeposit: true, deposit: 30, estimatedCostWithTax: 23_286.55,
  design: {
    __type: ElementKind.Project,
    children: [
      ...['Preparation and protection', 'Roofing', 'Gutters'].map((name, index) => ({ id: index + 1, __type: ElementKind.Custom, name, order: index + 1 })),
      checklist,
    ],
  },
  tax: {
    markup: 8, discount: 5, creditCardPaymentConnected: true, creditCardEnabled: true, creditCardMax: 10_000,
    details: [{ enable: true, name: 'Taxe sur les produits et services', rate: 5 }, { enable: true, name: 'Taxe de vente du Québec', rate: 9.975 }],
  },
  items: [
    section(1, 'Preparation and protection'),
    line(1, 'Scaffolding and guard rails all around', 1, 1450, { description: 'Set up, three weeks of rent, taken down.' }),
    line(1, 'Plants and ground floor windows covered', 6, 68, { unitCategory: 'time', unit: 'h' }),
    line(1, 'City permit', 1, 185, { tax: { details: [] } }),
    section(2, 'Roofing'),
    line(2, 'Échafaudages et garde-corps sur tout le périmètre, transport au centre de tri compris', 228, 14.75, { unitCategory: 'area', unit: 'm2' }),
    line(2, 'Architectural asphalt shingles', 228, 46.25, { unitCategory: 'area', unit: 'm2', tax: { markup: 12, discount: 100, discountMode: 1, details: [{ enable: true, name: 'TPS', rate: 5 }] } }),
    line(2, 'Steel flashing, chimney and dormers', 13, 98.7, { inputQuantity: 38.5, unitCategory: 'length', unit: 'm', itemUnitCategory: 'length', itemUnit: 'm', itemUnitQuantity: 3 }),
    line(2, 'Skylight', 1, null),
    line(2, 'Removed by hand', 2, 40, { custom: ShoppingItemOp.Delete }),
    section(3, 'Gutters'),
    line(3, 'Seamless gutters, 5 in, with downspouts', 46, 29.5, { unitCategory: 'length', unit: 'm', quantity: 50, custom: ShoppingItemOp.Update }),
    section(4, 'Before we leave', ElementType.Form),
  ],
})

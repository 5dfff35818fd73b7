// @vitest-environment jsdom
import { createApp, h } from 'vue'
import { expect, test } from 'vitest'
import { ItemAccess, type ProductItem as Product } from '../../../model/documents/productItem'
import ProductItem from './ProductItem.vue'

/**
 * Returns the text beside the price, the price, and the second class of the status mark; the last
 * two are undefined if the element is missing. The class is taken by its position, so the order of
 * classes in the component matters.
 */
function draw(item: Partial<Product>) {
  const place = document.createElement('div')
  createApp(() => h(ProductItem, { item: { label: 'Paint', description: 'White', ...item } })).mount(place)
  const text = (selector: string) => place.querySelector(selector)?.textContent?.trim()
  return [text('.about')!.replace(/\s+/g, ' '), text('.price'), place.querySelector('.project-status')?.classList[1]]
}

test('an item shows its price or its description, and a public one how reliable its source is', () => {
  const open = { accessRight: ItemAccess.Public }
  // Each row holds an item and the three results of draw(). A price range wins over the estimate
  // of 10, a description equal to the label is not repeated, and source level 0 gives a mark only
  // together with public access.
  const cases: [Partial<Product>, ...(string | undefined)[]][] = [
    [{ value: { estimatedUnitPrice: 54.9, sourceDescription: 'Home Store' } }, 'PaintHome Store', '$54.90', undefined],
    [{ value: { minUnitPrice: 9.5, maxUnitPrice: 12, estimatedUnitPrice: 10 } }, 'Paint', '$9.50 - $12.00', undefined],
    [{ value: null }, 'PaintWhite', undefined, undefined],
    [{ description: 'Paint' }, 'Paint', undefined, undefined],
    [{ value: { ...open, sourceLevel: 0 } }, 'PaintWhite', undefined, 'stop'],
    [{ value: { ...open, sourceLevel: 1 } }, 'PaintWhite', undefined, 'go'],
    [{ value: { ...open, sourceLevel: 2 } }, 'PaintWhite', undefined, undefined],
    [{ value: { accessRight: ItemAccess.Team, sourceLevel: 0 } }, 'PaintWhite', undefined, undefined],
  ]
  for (const [item, ...shown] of cases) expect(draw(item), JSON.stringify(item)).toEqual(shown)
})

import type { CurrencyInfo } from '../currencies'
import { exactDuration } from '../dates/dateText'
import { fixNumeric, numberWithCommas, roundTo } from '../measures/numbers'
import { findUnit, oneUnit, type UnitName } from '../measures/units'
import { floatToMoney } from '../money'
import { convertQuantityWithUnitToPerItem } from './itemHelper'
import type { ProductItem } from './productItem'
import type { ShoppingItem } from './shoppingItem'

/** Language and currency of the reader. */
export interface Reader {
  text: (key: UnitName | 'U.PER' | 'MENU.ITEMS') => string
  currency: CurrencyInfo
}

export const quantityRounding = (quantity: number) => numberWithCommas(roundTo(quantity, 4))

/** Formats clocked time as 1h25, unless it is a whole number of hours: an amount is hard to check with 1.4167 hours. */
export function clockedTime({ isClocked, customQuantity }: ShoppingItem) {
  const seconds = Math.round((customQuantity ?? 0) * 3600)
  return isClocked && seconds % 3600 ? exactDuration(seconds) : undefined
}

/** Returns quantity and price of a line: 10 ft @ $8.0000 per ft */
export function itemUnitInfo(item: ShoppingItem, { text, currency }: Reader) {
  const { customQuantity, priceWithMarkup, customPrice, discount } = item
  if (!customQuantity || (priceWithMarkup ?? customPrice ?? null) === null) return null
  const quantity = item.inputQuantity || customQuantity
  const unit = findUnit(item.unitCategory, item.unit)
  // The price of a piece that holds several units, such as an 8 ft board, is shown per unit.
  const isPacked = (item.itemUnitQuantity ?? 0) > 1
  const priceUnit = isPacked || !item.itemUnitCategory ? unit : findUnit(item.itemUnitCategory, item.itemUnit)
  const total = (priceWithMarkup ?? customPrice ?? 0) * customQuantity - (discount ?? 0)
  const price = floatToMoney(total / (isPacked ? quantity : customQuantity), currency, { decimals: isPacked || discount ? 4 : 2 })
  const amount = clockedTime(item)
    ?? [quantityRounding(quantity), unit && text(quantity === 1 ? oneUnit(unit) : unit.name)].filter(Boolean).join(' ')
  return [amount, '@', price, priceUnit && `${text('U.PER')} ${text(oneUnit(priceUnit))}`].filter(Boolean).join(' ')
}

/** Returns the texts beside the fields of a new line: 20 (ft), @ $9.48 per 8 ft, 3 items ($28.44). */
export function build(
  entry: { customQuantity?: number | string | null, price?: number | null, model?: unknown, itemUnitDuo?: string | null },
  product: NonNullable<ProductItem['value']>,
  { text, currency }: Reader,
) {
  const { unitCategory, unit, unitQuantity, defaultUnitCategory, defaultUnit } = product
  const quantity = fixNumeric(entry.customQuantity)
  const price = entry.price || product.estimatedUnitPrice
  const totalQty = convertQuantityWithUnitToPerItem(quantity, unitCategory, unit, unitQuantity, defaultUnitCategory, defaultUnit)
  const holds = unitQuantity && unitQuantity !== 1 ? unitQuantity : null
  const priceUnit = defaultUnitCategory ? findUnit(unitCategory, unit) ?? findUnit(defaultUnitCategory, defaultUnit) : undefined
  const per = priceUnit && entry.model && entry.itemUnitDuo
  const counted = text(priceUnit && !holds ? priceUnit.name : 'MENU.ITEMS')
  return {
    unitPrefix: quantity ? quantityRounding(quantity) : '',
    unitExtra: price
      ? ['@', floatToMoney(price, currency), per && text('U.PER'), per && holds, per && text(holds ? priceUnit.name : oneUnit(priceUnit))].filter(Boolean).join(' ')
      : '',
    totalQty,
    unitTotal: price && totalQty ? `${quantityRounding(totalQty)} ${counted} (${floatToMoney(totalQty * price, currency)})` : '',
  }
}

import type { DocumentTemplate } from './documentTemplate'

/** The print styles of estimates and invoices. */
export const documentStyles = [
  'default', 'boxed', 'centered', 'classic', 'colored-background', 'colored-business', 'colored-items', 'left-aligned', 'no-prices', 'no-qty',
  'top-bar', 'top-bar-large',
] as const
export type DocumentStyle = (typeof documentStyles)[number]

export const codeOf = (code: unknown) => documentStyles.find((known) => known === code) ?? 'default'

/** Returns a colour as #27692b, or undefined for any other text: colours are written into a style sheet, which must stay safe. */
export function colorOf(text: unknown) {
  const [digits] = /^[\da-f]+$/i.exec(String(text ?? '').replace(/^#/, '')) ?? []
  if (digits?.length === 6) return `#${digits.toLowerCase()}`
  return digits?.length === 3 ? `#${digits.toLowerCase().replace(/./g, '$&$&')}` : undefined
}

/** Returns a light background of the same hue, for dark text. */
function tintOf(color: string) {
  const parts = [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16))
  // Brightens the colour first: the background of a dark one would be grey.
  const full = 255 / (Math.max(...parts) || 1)
  return `#${parts.map((part) => Math.round(249 - (255 - part * full) * 0.09).toString(16).padStart(2, '0')).join('')}`
}

/** Default colour, dark enough for white text. */
export const usualColor = '#1f4b6e'
/** Styles whose title has no background; its text has the chosen colour. */
const inked = ['centered', 'left-aligned']

/** Returns all colours of a style, made from the colour that the business has chosen. */
const templateColors = (code: DocumentStyle, chosen = usualColor) =>
  ({ color: inked.includes(code) ? chosen : '#ffffff', backgroundColor: chosen, lightBackgroundColor: tintOf(chosen) })

/** Styles that never show quantities or prices, so these can't be hidden. */
const without = { quantities: ['no-qty', 'no-prices'], prices: ['no-prices'] }

/** Returns the template with valid colours only, and with the style sheet made from them. */
export function styleTemplate({ code, color, backgroundColor, lightBackgroundColor, ...rest }: DocumentTemplate): DocumentTemplate {
  const style = codeOf(code)
  const usual = templateColors(style, colorOf(backgroundColor))
  const colors = {
    color: colorOf(color) ?? usual.color, backgroundColor: usual.backgroundColor,
    lightBackgroundColor: colorOf(lightBackgroundColor) ?? usual.lightBackgroundColor,
  }
  const hideItemQuantities = !!rest.hideItemQuantities
  const hideItemPrices = !!rest.hideItemPrices
  return {
    ...colors, code: style, hideItemQuantities, hideItemPrices,
    hideItemQuantitiesAllowed: !without.quantities.includes(style), hideItemPricesAllowed: !without.prices.includes(style),
    stylesheet: [
      `.style-color { color: ${colors.color} }`, `.style-background-color { background-color: ${colors.backgroundColor} }`,
      `.style-border-color { border-color: ${colors.color} }`,
      hideItemQuantities && '.item-quantity, .item-unit { display: none }',
      // Phones show a "×" between quantity and price, which is hidden, too.
      hideItemPrices && '.item-price, .item-unit, .item-total { display: none }\n.item-quantity::after { content: none !important }',
    ].filter(Boolean).join('\n'),
  }
}

export interface StyleWishes {
  styleCode?: string
  styleColor?: string
  styleBackgroundColor?: string
  hideItemQuantities?: string
  hideItemPrices?: string
  alternateItemsBackgroundColor?: string
}

/** Returns the template with the changes that a document's address asks for. */
export function templateWith(template: DocumentTemplate | null | undefined, wishes: StyleWishes) {
  const { styleCode, styleColor, styleBackgroundColor, hideItemQuantities, hideItemPrices, alternateItemsBackgroundColor } = wishes
  if (!Object.values(wishes).some(Boolean)) return template
  const code = styleCode ?? template?.code
  const styled = styleTemplate({
    // The title is white on a background, or has the chosen colour: another style needs its own.
    ...template, code, color: colorOf(styleColor) ?? (code === template?.code ? template?.color : undefined),
    ...colorOf(styleBackgroundColor) && { backgroundColor: styleBackgroundColor, lightBackgroundColor: undefined },
    ...hideItemQuantities && { hideItemQuantities: hideItemQuantities === 'true' },
    ...hideItemPrices && { hideItemPrices: hideItemPrices === 'true' },
  })
  const stripes = alternateItemsBackgroundColor === 'true' ? '#f4f6f4' : colorOf(alternateItemsBackgroundColor)
  return stripes ? { ...styled, stylesheet: `${styled.stylesheet}\narticle.document { --stripe: ${stripes} }` } : styled
}

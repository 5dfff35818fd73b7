import type { DocumentTemplate } from './documentTemplate'

/** The looks of a printed estimate or invoice. */
export const documentStyles = [
  'default', 'boxed', 'centered', 'classic', 'colored-background', 'colored-business', 'colored-items', 'left-aligned', 'no-prices', 'no-qty',
  'top-bar', 'top-bar-large',
] as const
export type DocumentStyle = (typeof documentStyles)[number]

export const codeOf = (code: unknown) => documentStyles.find((known) => known === code) ?? 'default'

/** Colours become text of a style sheet, so nothing else may stand in their place. They are written #27692b. */
export function colorOf(text: unknown) {
  const [digits] = /^[\da-f]+$/i.exec(String(text ?? '').replace(/^#/, '')) ?? []
  if (digits?.length === 6) return `#${digits.toLowerCase()}`
  return digits?.length === 3 ? `#${digits.toLowerCase().replace(/./g, '$&$&')}` : undefined
}

/** A ground for dark text, of the same hue. */
function tintOf(color: string) {
  const parts = [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16))
  // A dark colour would come out grey.
  const full = 255 / (Math.max(...parts) || 1)
  return `#${parts.map((part) => Math.round(249 - (255 - part * full) * 0.09).toString(16).padStart(2, '0')).join('')}`
}

/** For who has chosen none: dark enough for white text. */
export const usualColor = '#1f4b6e'
/** Their title has no ground: it is written in the colour itself. */
const inked = ['centered', 'left-aligned']

/** All colours of a style, from the one that a business chooses. */
const templateColors = (code: DocumentStyle, chosen = usualColor) =>
  ({ color: inked.includes(code) ? chosen : '#ffffff', backgroundColor: chosen, lightBackgroundColor: tintOf(chosen) })

/** What these styles never show can't be hidden. */
const without = { quantities: ['no-qty', 'no-prices'], prices: ['no-prices'] }

/** The template with nothing in it that could do more than colour the document, and with the style text of its colours. */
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
      // On a phone's sheet the sign "×" stands between quantity and price.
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

/** The template as the address of a document asks for it. */
export function templateWith(template: DocumentTemplate | null | undefined, wishes: StyleWishes) {
  const { styleCode, styleColor, styleBackgroundColor, hideItemQuantities, hideItemPrices, alternateItemsBackgroundColor } = wishes
  if (!Object.values(wishes).some(Boolean)) return template
  const code = styleCode ?? template?.code
  const styled = styleTemplate({
    // The colour of the title belongs to its style: white on a ground, else an ink.
    ...template, code, color: colorOf(styleColor) ?? (code === template?.code ? template?.color : undefined),
    ...colorOf(styleBackgroundColor) && { backgroundColor: styleBackgroundColor, lightBackgroundColor: undefined },
    ...hideItemQuantities && { hideItemQuantities: hideItemQuantities === 'true' },
    ...hideItemPrices && { hideItemPrices: hideItemPrices === 'true' },
  })
  const stripes = alternateItemsBackgroundColor === 'true' ? '#f4f6f4' : colorOf(alternateItemsBackgroundColor)
  return stripes ? { ...styled, stylesheet: `${styled.stylesheet}\narticle.document { --stripe: ${stripes} }` } : styled
}

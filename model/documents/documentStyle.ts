import type { DocumentTemplate } from './documentTemplate'

/** The looks of a printed estimate or invoice. */
export const documentStyles = [
  'default', 'boxed', 'centered', 'classic', 'colored-background', 'colored-business', 'colored-items', 'left-aligned', 'no-prices', 'no-qty',
  'top-bar', 'top-bar-large',
] as const
export type DocumentStyle = (typeof documentStyles)[number]

const codeOf = (code: unknown) => documentStyles.find((known) => known === code) ?? 'default'

/** Colours become text of a style sheet, so nothing else may stand in their place. They are written #27692b. */
export function colorOf(text: unknown) {
  const [digits] = /^[\da-f]+$/i.exec(String(text ?? '').replace(/^#/, '')) ?? []
  return digits && [3, 6].includes(digits.length) ? `#${digits.toLowerCase()}` : undefined
}

/** The same colour as a ground for dark text. */
function tintOf(color?: string) {
  if (!color) return undefined
  const digits = color.length === 4 ? [...color.slice(1)].map((digit) => digit + digit) : color.slice(1).match(/../g)!
  return `#${digits.map((digit) => Math.round(255 - (255 - parseInt(digit, 16)) * 0.08).toString(16).padStart(2, '0')).join('')}`
}

/** The template with nothing in it that could do more than colour the document, and with the style text of its colours. */
export function styleTemplate({ code, color, backgroundColor, lightBackgroundColor, ...rest }: DocumentTemplate): DocumentTemplate {
  const ground = colorOf(backgroundColor)
  const colors = { color: colorOf(color), backgroundColor: ground, lightBackgroundColor: colorOf(lightBackgroundColor) ?? tintOf(ground) }
  const rule = (mark: string, property: string, value?: string) => (value ? [`.${mark} { ${property}: ${value} }`] : [])
  return {
    ...colors, code: codeOf(code),
    hideItemQuantitiesAllowed: rest.hideItemQuantitiesAllowed, hideItemPricesAllowed: rest.hideItemPricesAllowed,
    stylesheet: [
      ...rule('style-color', 'color', colors.color),
      ...rule('style-background-color', 'background-color', colors.backgroundColor),
      ...rule('style-border-color', 'border-color', colors.color),
    ].join('\n'),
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
  const styled = styleTemplate({
    ...template, code: styleCode ?? template?.code,
    color: colorOf(styleColor) ?? template?.color,
    ...colorOf(styleBackgroundColor) && { backgroundColor: styleBackgroundColor, lightBackgroundColor: undefined },
  })
  const stripes = alternateItemsBackgroundColor === 'true' ? '#f4f6f4' : colorOf(alternateItemsBackgroundColor)
  const rules = [
    styled.stylesheet,
    hideItemQuantities === 'true' && '.item-quantity, .item-unit { display: none }',
    hideItemPrices === 'true' && '.item-price, .item-unit, .item-total { display: none }',
    stripes && `.item:nth-child(even) { background-color: ${stripes} }`,
  ]
  return { ...styled, stylesheet: rules.filter(Boolean).join('\n') }
}

import { codeOf, usualColor, type DocumentStyle } from '../../model/documents/documentStyle'
import type { DocumentTemplate } from '../../model/documents/documentTemplate'
import paper from './paper.css?raw'

const bar = 'style-color style-background-color'

/** What differs between the styles beside their sheets. */
export interface DocumentLook {
  /** The class of the document. */
  root?: string
  /** Classes of its title, which the style sheets colour. */
  title?: string
  /** The business heads the document, in place of a block marked "From". */
  banner?: boolean
  /** The same for the block of the business. */
  business?: string
}
export const documentLooks: Record<DocumentStyle, DocumentLook> = {
  'default': {},
  'boxed': { root: 'boxed' },
  'centered': { root: 'centered', title: 'style-color style-border-color', banner: true },
  'classic': { root: 'classic', title: bar, banner: true },
  'colored-background': { root: 'colored-background' },
  'colored-business': { root: 'colored-business', title: bar, banner: true, business: bar },
  'colored-items': { root: 'colored-items', title: bar },
  'left-aligned': { root: 'left-aligned', title: 'style-color' },
  'no-prices': { root: 'no-qty', title: bar },
  'no-qty': { root: 'no-qty', title: bar },
  'top-bar': { root: 'top-bar', title: bar },
  'top-bar-large': { root: 'top-bar-large', title: bar },
}

/** Without containers, which Firefox has on the screen alone, paper is wide. */
const wideOnPaper = (sheet: string) => sheet.replace(/@container \(min-width: 34em\)( \{(?:[^{}]|\{[^{}]*\})*\})/g, '$&\n  @supports (-moz-appearance: none) { @media print$1 }')

const sheets = import.meta.glob<string>('./styles/*.css', { query: '?raw', import: 'default' })

/** What a template adds to document.css. Two styles may share a class, so a page holds one of them at a time. */
export async function sheetOf(template?: DocumentTemplate | null) {
  const { stylesheet, color, backgroundColor, lightBackgroundColor } = template ?? {}
  // The default style has none.
  const sheet = await sheets[`./styles/${codeOf(template?.code)}.css`]?.() ?? ''
  const painted = `${paper}\n${wideOnPaper(sheet)}`.replaceAll('$COLOR', () => color ?? '').replaceAll('$BACKGROUNDCOLOR', () => backgroundColor ?? usualColor)
    .replaceAll('$LIGHTBACKGROUNDCOLOR', () => lightBackgroundColor ?? '')
  return [stylesheet, painted].filter(Boolean).join('\n')
}

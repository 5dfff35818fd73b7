import { codeOf, usualColor, type DocumentStyle } from '../../model/documents/documentStyle'
import type { DocumentTemplate } from '../../model/documents/documentTemplate'
import paper from './paper.css?raw'

const bar = 'style-color style-background-color'

/** What differs between the styles, apart from their style sheets. */
export interface DocumentLook {
  /** CSS class of the document. */
  root?: string
  /** CSS classes of the title, which the style sheets colour. */
  title?: string
  /** The business stands at the top of the document as a banner, not as a block beside the client. */
  banner?: boolean
  /** CSS classes of the block of the business. */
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

/** Repeats the rules for wide pages without their container query for Firefox, which ignores these queries in print. */
const wideOnPaper = (sheet: string) => sheet.replace(/@container \(min-width: 34em\)( \{(?:[^{}]|\{[^{}]*\})*\})/g, '$&\n  @supports (-moz-appearance: none) { @media print$1 }')

const sheets = import.meta.glob<string>('./styles/*.css', { query: '?raw', import: 'default' })

/** Returns the CSS that a template adds to document.css. Two styles may share a class, so a page can only use one at a time. */
export async function sheetOf(template?: DocumentTemplate | null) {
  const { stylesheet, color, backgroundColor, lightBackgroundColor } = template ?? {}
  // The default style has no sheet.
  const sheet = await sheets[`./styles/${codeOf(template?.code)}.css`]?.() ?? ''
  const painted = `${paper}\n${wideOnPaper(sheet)}`.replaceAll('$COLOR', () => color ?? '').replaceAll('$BACKGROUNDCOLOR', () => backgroundColor ?? usualColor)
    .replaceAll('$LIGHTBACKGROUNDCOLOR', () => lightBackgroundColor ?? '')
  return [stylesheet, painted].filter(Boolean).join('\n')
}

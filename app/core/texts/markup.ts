import { Fragment, h, type Component, type FunctionalComponent, type VNodeChild } from 'vue'
import { safeLink } from '../navigation/links'

const kept = new Set(['a', 'b', 'blockquote', 'br', 'code', 'div', 'em', 'h1', 'h2', 'h3', 'h4', 'hr', 'i', 'li', 'ol', 'p', 'pre', 's',
  'small', 'span', 'strong', 'sub', 'sup', 'table', 'tbody', 'td', 'th', 'thead', 'tr', 'u', 'ul'])
const dropped = new Set(['iframe', 'math', 'noscript', 'object', 'script', 'style', 'svg', 'template', 'textarea', 'title'])

/**
 * Converts untrusted HTML into Vue nodes. Formatting elements, classes and safe links are kept; of other elements only the content
 * remains, and scripts, styles and the like are removed. An element with the name of one of the `components` becomes that component.
 */
export function drawMarkup(markup: string, components: Record<string, Component> = {}): VNodeChild[] {
  const draw = (node: Node): VNodeChild => {
    if (node.nodeType === Node.TEXT_NODE) return node.textContent
    if (node.nodeType !== Node.ELEMENT_NODE) return null
    const element = node as Element
    const name = element.tagName.toLowerCase()
    if (Object.hasOwn(components, name)) return h(components[name])
    if (dropped.has(name)) return null
    const children = [...element.childNodes].map(draw)
    if (!kept.has(name)) return h(Fragment, children)
    const attributes: Record<string, unknown> = { class: element.getAttribute('class') || undefined }
    if (name === 'a') Object.assign(attributes, { href: safeLink(element.getAttribute('href')), target: '_blank', rel: 'noopener' })
    return h(name, attributes, children)
  }
  return [...new DOMParser().parseFromString(markup, 'text/html').body.childNodes].map(draw)
}

/** Shows a text that may contain HTML formatting: <Markup :text="message" /> */
export const Markup: FunctionalComponent<{ text?: string | null }> = ({ text }) =>
  (text && /[<&]/.test(text) ? drawMarkup(text) : text ?? '')
Markup.props = ['text']

/** Escapes a name or other text of a user, for use inside HTML markup. */
export const escapeMarkup = (words: string) => words.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

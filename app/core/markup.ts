import { Fragment, h, type Component, type FunctionalComponent, type VNodeChild } from 'vue'
import { safeLink } from './links'

const kept = new Set(['A', 'B', 'BLOCKQUOTE', 'BR', 'CODE', 'DIV', 'EM', 'H1', 'H2', 'H3', 'H4', 'HR', 'I', 'LI', 'OL', 'P', 'PRE', 'S',
  'SMALL', 'SPAN', 'STRONG', 'SUB', 'SUP', 'TABLE', 'TBODY', 'TD', 'TH', 'THEAD', 'TR', 'U', 'UL'])
const dropped = new Set(['IFRAME', 'MATH', 'NOSCRIPT', 'OBJECT', 'SCRIPT', 'STYLE', 'SVG', 'TEMPLATE', 'TEXTAREA', 'TITLE'])

/**
 * Markup from outside as elements of ours. Nothing of it is ever parsed into the page: formatting, links of known schemes and
 * classes are drawn anew, the rest falls away or leaves its text. Named components stand in for elements of their name.
 */
export function drawMarkup(markup: string, components: Record<string, Component> = {}): VNodeChild[] {
  const draw = (node: Node): VNodeChild => {
    if (node.nodeType === Node.TEXT_NODE) return node.textContent
    if (!(node.nodeType === Node.ELEMENT_NODE)) return null
    const element = node as Element
    const tag = element.tagName.toUpperCase()
    const own = components[element.tagName.toLowerCase()]
    if (own) return h(own)
    if (dropped.has(tag)) return null
    const children = [...element.childNodes].map(draw)
    if (!kept.has(tag)) return h(Fragment, children)
    const attributes: Record<string, unknown> = { class: element.getAttribute('class') || undefined }
    if (tag === 'A') Object.assign(attributes, { href: safeLink(element.getAttribute('href')), target: '_blank', rel: 'noopener' })
    return h(tag.toLowerCase(), attributes, children)
  }
  return [...new DOMParser().parseFromString(markup, 'text/html').body.childNodes].map(draw)
}

/** Shows a text that may hold formatting: <Markup :text="message" /> */
export const Markup: FunctionalComponent<{ text?: string | null }> = ({ text }) =>
  (text && /[<&]/.test(text) ? drawMarkup(text) : text ?? '')
Markup.props = ['text']

/** A name or other words of a user, ready to stand inside markup. */
export const escapeMarkup = (words: string) => words.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

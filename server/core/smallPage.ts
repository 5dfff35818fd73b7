import type { FastifyReply } from 'fastify'

class Html {
  constructor(readonly text: string) {}
}

const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', '\'': '&#39;' }
function shown(value: unknown): string {
  if (value instanceof Html) return value.text
  if (Array.isArray(value)) return value.map(shown).join('')
  return String(value ?? '').replace(/[&<>"']/g, (sign) => signs[sign])
}

/** Makes HTML from a template. Values are escaped, unless they were made by html`` themselves. */
export const html = (texts: TemplateStringsArray, ...values: unknown[]) =>
  new Html(texts.reduce((before, after, i) => before + shown(values[i - 1]) + after))

/** Sends a small page of the server itself, for users who come from a mail or from another service. The page runs no scripts. */
export function showPage(reply: FastifyReply, language: string, title: string, content: Html) {
  return reply.headers({
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; form-action 'self' com.bildora:; frame-ancestors 'none'",
    'Referrer-Policy': 'no-referrer',
  }).send(html`<!doctype html>
<html lang="${language}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title} - Bildora</title>
<style>
  * { box-sizing: border-box; margin: 0; }
  body { font: 1rem/1.4 -apple-system, "Segoe UI", Roboto, "Helvetica Neue", Arial, sans-serif; color: #151c17; background: #eceeea; }
  main { display: grid; gap: 16px; max-width: 400px; margin: 0 auto; padding: 24px 16px; background: #fff; border-top: 4px solid #388e3c; }
  @media (min-width: 500px) { main { margin-top: 10vh; padding: 24px; } }
  .brand { display: flex; align-items: center; gap: 8px; font-size: 1.375rem; font-weight: 700; letter-spacing: -.02em; }
  svg { fill: #388e3c; }
  h1 { font-size: 1.625rem; line-height: 1.2; letter-spacing: -.01em; }
  form { display: grid; gap: 16px; }
  label { display: block; border: 1px solid #76817a; border-radius: 4px; padding: 7px 12px 0; font-size: .875rem; color: #454f48; }
  /* Fields of one form are one block. */
  label:has(+ label) { border-radius: 4px 4px 0 0; }
  label + label { margin-top: -17px; border-radius: 0 0 4px 4px; }
  label:focus-within { outline: 3px solid #388e3c; outline-offset: -2px; }
  input { width: 100%; height: 2rem; padding: 0; border: 0; outline: 0; font: inherit; font-size: 1rem; color: #151c17; }
  button, .button {
    display: grid; place-items: center; min-height: 48px; border: 1px solid #184a1c; border-bottom-width: 3px; border-radius: 4px;
    background: #27692b; color: #fff; font: inherit; font-weight: 600; text-decoration: none; cursor: pointer;
  }
  button + button { border-color: #76817a; background: #fff; color: #184a1c; }
  :is(button, .button):focus-visible { outline: 3px solid #388e3c; outline-offset: 1px; }
  [role=alert] { color: #b3261e; font-weight: 600; }
</style>
<main>
<p class="brand"><svg width="24" height="28" viewBox="0 0 24 28" aria-hidden="true"><path d="M0 0h6v28H0zM8 0h7.5a6.25 6.25 0 0 1 0 12.5H8zM8 14.5h9.25a6.75 6.75 0 0 1 0 13.5H8z" /></svg>Bildora</p>
<h1>${title}</h1>
${content}
</main>
</html>`.text)
}

import type { FastifyReply } from 'fastify'

class Html {
  constructor(readonly text: string) {}
}

const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', '\'': '&#39;' }
const shown = (value: unknown): string =>
  value instanceof Html ? value.text : String(value ?? '').replace(/[&<>"']/g, (sign) => signs[sign])

/** Markup with its values in place; whatever is not html`` itself is shown as the plain text that it is. */
export const html = (texts: TemplateStringsArray, ...values: unknown[]) =>
  new Html(texts.reduce((before, after, i) => before + shown(values[i - 1]) + after))

/** A page of the server itself, for people who come from a mail or from another service. It runs no script. */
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
  body { font: 16px/1.5 -apple-system, "Segoe UI", Roboto, "Helvetica Neue", Arial, sans-serif; color: #151c17; background: #eceeea; margin: 0; }
  main { max-width: 400px; margin: 10vh auto; padding: 24px; background: #fff; border: 1px solid #ccd2cb; border-radius: 4px; }
  h1 { font-size: 26px; line-height: 1.2; margin: 0 0 16px; }
  label { display: block; margin: 0 0 16px; color: #454f48; }
  input, button { display: block; box-sizing: border-box; width: 100%; min-height: 48px; font: inherit; border-radius: 4px; }
  input { padding: 0 12px; border: 1px solid #76817a; color: #151c17; }
  button { background: #27692b; border: 1px solid #184a1c; border-bottom-width: 3px; color: #fff; font-weight: 600; }
  a { color: #27692b; }
  [role=alert] { color: #b3261e; }
  :focus-visible { outline: 3px solid #388e3c; outline-offset: 1px; }
</style>
<main>
<h1>${title}</h1>
${content}
</main>
</html>`.text)
}

import { html } from './smallPage'

interface Link { label?: string | null, address: string }

const font = "16px/1.5 -apple-system, 'Segoe UI', Roboto, 'Helvetica Neue', Arial, sans-serif"

interface Content {
  language: string
  /** The name of the sender, or what has happened. */
  title?: string
  body?: string
  /** The page that the button opens. */
  link?: Link
  /** The text below the button. */
  end?: string
  others?: Link[]
}

/** Returns the HTML of a mail, with its link as a button. The styles are inline, since many mail programs ignore style sheets. */
export const mailHtml = ({ language, title, body, link, end, others }: Content) => html`<!doctype html>
<html lang="${language}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<body style="margin: 0; padding: 16px; background: #eceeea">
<div style="max-width: 520px; margin: 0 auto; padding: 24px; border-top: 4px solid #388e3c; background: #fff; color: #151c17; font: ${font}; overflow-wrap: anywhere">
${title && html`<p style="margin: 0 0 16px; font-size: 19px; font-weight: 700">${title}</p>`}
${body && html`<p style="margin: 0 0 24px">
${body.split('\n').map((line) => html`${line}<br>
`)}</p>`}
${link && html`<p style="margin: 0 0 24px">
<a href="${link.address}" style="display: inline-block; padding: 12px 24px; border-radius: 4px; background: #27692b; color: #fff; font-weight: 600; text-decoration: none">${link.label || link.address}</a>
</p>`}
${end && html`<p style="margin: 0">${end}</p>`}
${others && html`<p style="margin: 0; padding-top: 16px; border-top: 1px solid #ccd2cb; font-size: 14px">
${others.map(({ label, address }) => html`<a href="${address}" style="color: #27692b">${label}</a><br>
`)}</p>`}
</div>
</html>`.text

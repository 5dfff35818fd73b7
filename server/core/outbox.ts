import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

interface Message { to: string, text: string }

interface Mail extends Message {
  subject: string
  /** In whose name it comes, and who gets the answer. */
  from?: string
  replyTo?: string | null
  /** The same for programs that draw it. */
  html?: string
}

/** Words of a header in any language: its lines hold 76 signs at most, and no sign is cut in two. */
function encoded(words: string) {
  const parts = words.replace(/\s+/g, ' ').match(/.{1,9}/gu) ?? []
  return parts.map((part) => `=?utf-8?B?${Buffer.from(part).toString('base64')}?=`).join('\r\n ')
}

/** No line may hold more than 998 bytes: a longer paragraph would be cut on its way, even within a sign. */
function part(type: 'plain' | 'html', text: string) {
  const lines = text.split('\n')
  const fits = lines.every((line) => Buffer.byteLength(line) <= 998)
  return [
    `Content-Type: text/${type}; charset=utf-8`,
    `Content-Transfer-Encoding: ${fits ? '8bit' : 'base64'}`,
    '',
    ...fits ? lines : Buffer.from(lines.join('\r\n')).toString('base64').match(/.{1,76}/g)!,
  ]
}

/** Leaves a mail in <data>/outbox, one file each, for whatever program sends them. */
export function sendMail(data: string, { from = 'Bildora', to, replyTo, subject, text, html }: Mail) {
  const boundary = randomUUID()
  put(data, 'eml', [
    `From: ${encoded(from)} <no-reply@bildora.invalid>`,
    `To: ${to}`,
    ...replyTo ? [`Reply-To: ${replyTo}`] : [],
    `Subject: ${encoded(subject)}`,
    `Date: ${new Date().toUTCString().replace('GMT', '+0000')}`,
    'MIME-Version: 1.0',
    ...html ? [
      `Content-Type: multipart/alternative; boundary="${boundary}"`, '',
      `--${boundary}`, ...part('plain', text), `--${boundary}`, ...part('html', html), `--${boundary}--`,
    ] : part('plain', text),
  ])
}

/** The same for a text message to a phone. */
export const sendText = (data: string, { to, text }: Message) => put(data, 'sms', [`To: ${to.replace(/\s+/g, ' ')}`, '', ...text.split('\n')])

/** The same for a push message. `to` is the phone's token, `home` the address that opens what it tells of. */
export const sendPush = (data: string, { to, home, text }: Message & { home: string }) =>
  put(data, 'push', [`To: ${to.replace(/\s+/g, ' ')}`, `Open: ${home}`, '', ...text.split('\n')])

let count = 0

/** Names sort as they were written, also within one millisecond. */
function put(data: string, kind: 'eml' | 'sms' | 'push', lines: string[]) {
  const folder = join(data, 'outbox')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, `${Date.now()}-${String(++count).padStart(9, '0')}-${randomUUID()}.${kind}`), [...lines, ''].join('\r\n'), { mode: 0o600 })
}

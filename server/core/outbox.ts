import { randomUUID } from 'node:crypto'
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

interface Message { to: string, text: string }

interface Mail extends Message {
  subject: string
  /** Name of the sender, and the address for replies. */
  from?: string
  replyTo?: string | null
  /** The same content as HTML. */
  html?: string
}

/** Encodes a header value with any letters. Parts of 9 characters keep each line below the limit of 76 and never split a character. */
function encoded(words: string) {
  const parts = words.replace(/\s+/g, ' ').match(/.{1,9}/gu) ?? []
  return parts.map((part) => `=?utf-8?B?${Buffer.from(part).toString('base64')}?=`).join('\r\n ')
}

/** Returns one part of a mail. Lines of more than 998 bytes would be cut on their way, so such texts are sent as base64. */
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

/** Writes a mail to a file in <data>/outbox, from where another program sends it. */
export function sendMail(data: string, { from = 'Bildora', to, replyTo, subject, text, html }: Mail) {
  const boundary = randomUUID()
  put(data, 'eml', [
    `From: ${encoded(from)} <no-reply@bildora.invalid>`,
    `To: ${to}`,
    ...replyTo ? [`Reply-To: ${replyTo.trim()}`] : [],
    `Subject: ${encoded(subject)}`,
    `Date: ${new Date().toUTCString().replace('GMT', '+0000')}`,
    'MIME-Version: 1.0',
    ...html ? [
      `Content-Type: multipart/alternative; boundary="${boundary}"`, '',
      `--${boundary}`, ...part('plain', text), `--${boundary}`, ...part('html', html), `--${boundary}--`,
    ] : part('plain', text),
  ])
}

/** Writes a text message to the outbox. */
export const sendText = (data: string, { to, text }: Message) => put(data, 'sms', [`To: ${to.replace(/\s+/g, ' ')}`, '', ...text.split('\n')])

/** Writes a push message to the outbox. `to` is the phone's token, `home` the address that opens when the message is pressed. */
export const sendPush = (data: string, { to, home, text }: Message & { home: string }) =>
  put(data, 'push', [`To: ${to.replace(/\s+/g, ' ')}`, `Open: ${home}`, '', ...text.split('\n')])

let count = 0

/** Writes a file into the outbox. The file names sort in the order of writing, also within one millisecond. */
function put(data: string, kind: 'eml' | 'sms' | 'push', lines: string[]) {
  const folder = join(data, 'outbox')
  mkdirSync(folder, { recursive: true })
  // The file gets its final name when it is complete. Otherwise half of a message could be sent, for example when the disk is full.
  const unfinished = join(folder, 'unfinished.part')
  writeFileSync(unfinished, [...lines, ''].join('\r\n'), { mode: 0o600 })
  renameSync(unfinished, join(folder, `${Date.now()}-${String(++count).padStart(9, '0')}-${randomUUID()}.${kind}`))
}

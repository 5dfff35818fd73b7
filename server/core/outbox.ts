import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

interface Message { to: string, text: string }

interface Mail extends Message {
  subject: string
  /** In whose name it comes, and who gets the answer. */
  from?: string
  replyTo?: string | null
}

/** Words of a header in any language: its lines hold 76 signs at most, and no sign is cut in two. */
function encoded(words: string) {
  const parts = words.replace(/\s+/g, ' ').match(/.{1,9}/gu) ?? []
  return parts.map((part) => `=?utf-8?B?${Buffer.from(part).toString('base64')}?=`).join('\r\n ')
}

/** Leaves a mail in <data>/outbox, one file each, for whatever program sends them. */
export function sendMail(data: string, { from = 'Bildora', to, replyTo, subject, text }: Mail) {
  const lines = text.split('\n')
  // No line may hold more than 998 bytes: a longer paragraph would be cut on its way, even within a sign.
  const fits = lines.every((line) => Buffer.byteLength(line) <= 998)
  put(data, 'eml', [
    `From: ${encoded(from)} <no-reply@bildora.invalid>`,
    `To: ${to}`,
    ...replyTo ? [`Reply-To: ${replyTo}`] : [],
    `Subject: ${encoded(subject)}`,
    `Date: ${new Date().toUTCString().replace('GMT', '+0000')}`,
    'MIME-Version: 1.0',
    'Content-Type: text/plain; charset=utf-8',
    `Content-Transfer-Encoding: ${fits ? '8bit' : 'base64'}`,
    '',
    ...fits ? lines : Buffer.from(lines.join('\r\n')).toString('base64').match(/.{1,76}/g)!,
  ])
}

/** The same for a text message to a phone. */
export const sendText = (data: string, { to, text }: Message) => put(data, 'sms', [`To: ${to.replace(/\s+/g, ' ')}`, '', ...text.split('\n')])

/** The same for a push message. `to` is the phone's token, `home` the address that opens what it tells of. */
export const sendPush = (data: string, { to, home, text }: Message & { home: string }) =>
  put(data, 'push', [`To: ${to.replace(/\s+/g, ' ')}`, `Open: ${home}`, '', ...text.split('\n')])

function put(data: string, kind: 'eml' | 'sms' | 'push', lines: string[]) {
  const folder = join(data, 'outbox')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, `${Date.now()}-${randomUUID()}.${kind}`), [...lines, ''].join('\r\n'), { mode: 0o600 })
}

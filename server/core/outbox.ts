import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

interface Message { to: string, text: string }

/** Leaves a mail in <data>/outbox, one file each, for whatever program sends them. */
export function sendMail(data: string, { to, replyTo, subject, text }: Message & { subject: string, replyTo?: string | null }) {
  put(data, 'eml', [
    'From: Bildora <no-reply@bildora.invalid>',
    `To: ${to}`,
    ...replyTo ? [`Reply-To: ${replyTo}`] : [],
    `Subject: =?utf-8?B?${Buffer.from(subject).toString('base64')}?=`,
    `Date: ${new Date().toUTCString().replace('GMT', '+0000')}`,
    'MIME-Version: 1.0',
    'Content-Type: text/plain; charset=utf-8',
    'Content-Transfer-Encoding: 8bit',
    '',
    ...text.split('\n'),
  ])
}

/** The same for a text message to a phone. */
export const sendText = (data: string, { to, text }: Message) => put(data, 'sms', [`To: ${to.replace(/\s+/g, ' ')}`, '', ...text.split('\n')])

function put(data: string, kind: 'eml' | 'sms', lines: string[]) {
  const folder = join(data, 'outbox')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, `${Date.now()}-${randomUUID()}.${kind}`), [...lines, ''].join('\r\n'), { mode: 0o600 })
}

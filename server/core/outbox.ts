import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Leaves a mail in <data>/outbox, one file each, for whatever program sends them. */
export function sendMail(data: string, { to, subject, text }: { to: string, subject: string, text: string }) {
  const folder = join(data, 'outbox')
  mkdirSync(folder, { recursive: true })
  const mail = [
    'From: Bildora <no-reply@bildora.invalid>',
    `To: ${to}`,
    `Subject: =?utf-8?B?${Buffer.from(subject).toString('base64')}?=`,
    `Date: ${new Date().toUTCString().replace('GMT', '+0000')}`,
    'MIME-Version: 1.0',
    'Content-Type: text/plain; charset=utf-8',
    'Content-Transfer-Encoding: 8bit',
    '',
    ...text.split('\n'),
    '',
  ]
  writeFileSync(join(folder, `${Date.now()}-${randomUUID()}.eml`), mail.join('\r\n'), { mode: 0o600 })
}

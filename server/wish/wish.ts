/*
 * Mails feedback to the support address, from users as well as visitors.
 */
import * as v from 'valibot'
import { rateLimiter } from '../core/rateLimiter'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { userName } from '../core/members'
import { sendMail } from '../core/outbox'
import { check, HttpError } from '../core/httpError'

/** Adds the route that sends the feedback of a user as a mail to the support team. */
export function wish({ route, db, settings }: Server) {
  // Shared by all requests, so it has to live outside the handler.
  const wishes = rateLimiter()

  // The count comes before the check of the text, so refused texts use up the limit too. A visitor
  // has no `caller`, and the mail then goes out without name and reply address.
  route('POST wish', 'anyone', ({ caller, who, body }) => {
    if (!settings.supportEmail) throw new HttpError(400, 'noSupport')
    wishes.count(who, 10)
    const { body: text } = check(v.object({ body: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(16_384)) }), body)
    const replyTo = caller && db.get<{ email: string | null }>(sql`select email from user where id = ${caller.user}`)?.email
    sendMail(settings.data, { to: settings.supportEmail, from: (caller && userName(db, caller.user)) || undefined, replyTo, subject: 'Feedback', text })
  })
}

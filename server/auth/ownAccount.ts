import * as v from 'valibot'
import { emailFault, passwordFault, formText } from './accounts'
import { leavingTable } from './leaving'
import { rateLimiter } from '../core/rateLimiter'
import { bearerOf } from '../core/callers'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { hashPassword, isPassword } from '../core/passwords'
import { check, HttpError } from '../core/httpError'
import type { MemberContext } from '../core/route'
import { translate, type TextKey } from '../core/texts'
import { endAllSignIns } from '../core/tokens'
import { userInfo } from './user'

const passwords = v.object({ OldPassword: formText, NewPassword: formText, ConfirmPassword: formText })

/** Adds the routes by which users change or delete their own account. */
export function ownAccount(server: Server) {
  const { route, db, settings } = server
  const tries = rateLimiter()
  leavingTable(db)

  /** Checks the current password, so that nobody can take over an account on a device that was left signed in. */
  async function isOwnPassword({ caller, who }: MemberContext, password: string) {
    tries.count(who, 10)
    const stored = db.get<{ password: string | null }>(sql`select password from user where id = ${caller.user}`)?.password
    if (!await isPassword(who, password, stored)) return false
    tries.forget(who)
    return true
  }

  route('POST Account/ChangePassword', 'account', async (ctx) => {
    const { caller, who, language, request } = ctx
    const { OldPassword, NewPassword, ConfirmPassword } = check(passwords, ctx.body)
    const refuse = (field: string, fault: TextKey) =>
      new HttpError(400, fault, undefined, { ModelState: { [`model.${field}`]: [translate(language, fault)] } })
    const fault = passwordFault(NewPassword)
    if (fault) throw refuse('NewPassword', fault)
    if (NewPassword !== ConfirmPassword) throw refuse('ConfirmPassword', 'badPasswords')
    if (!await isOwnPassword(ctx, OldPassword)) throw refuse('OldPassword', 'wrongCurrentPassword')
    const hash = await hashPassword(who, NewPassword, settings.passwordCost)
    return () => {
      db.run(sql`update user set password = ${hash} where id = ${caller.user}`)
      endAllSignIns(db, caller.user, bearerOf(request.headers))
    }
  })

  route('POST Account/ChangeEmail', 'account', async (ctx) => {
    const { user } = ctx.caller
    const { Email, Password } = check(v.object({ Email: formText, Password: formText }), ctx.body)
    const email = Email.trim()
    const { provider } = db.get<{ provider: string | null }>(sql`select provider from user where id = ${user}`)!
    // Users of another sign-in provider have no password here.
    if (!provider && !await isOwnPassword(ctx, Password)) throw new HttpError(400, 'wrongCurrentPassword')
    return () => {
      const fault = emailFault(server, email, user)
      if (fault) throw new HttpError(400, fault)
      db.run(sql`update user set email = ${email} where id = ${user}`)
      // Makes links for a new password invalid that were sent to the old address.
      db.run(sql`delete from token where user = ${user} and purpose = 'password'`)
      return userInfo(db, user)
    }
  })

  route('POST deletealluserdata', 'account', ({ caller: { user } }) => {
    db.run(sql`insert or ignore into leaving values (${user}, ${new Date()})`)
    endAllSignIns(db, user)
  })
}

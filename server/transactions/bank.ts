import * as v from 'valibot'
import { isVisible, TeamRole } from '../../model/accessRights'
import { toAmount } from '../../model/cents'
import { FocusPriority } from '../../model/focus'
import { BankSyncMode, type BankSyncStatus } from '../../model/transactions'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { ownersOf, roleOf } from '../core/members'
import { check, forbidden } from '../core/httpError'
import type { MemberContext } from '../core/route'
import { translate } from '../core/texts'
import { DocumentEvent } from '../history/eventLog'
import { bankProvider, type BankTransaction } from './bankProvider'

const day = 86_400_000

/** Returns functions that save the transactions of linked banks as expenses and incomes. */
export function bankEntries({ db, money: { accounts, expenses } }: Server) {
  function accountFor(owner: { workspace: number, user: number }, { id, name }: BankTransaction['account']) {
    const known = db.get<{ account: number }>(sql`select account from fromBank where workspace = ${owner.workspace} and id = ${id}`)
    if (known && accounts.get(known.account)) return known.account
    const account = accounts.add(owner, { name, disabled: false })
    db.run(sql`insert or replace into fromBank values (${owner.workspace}, ${id}, ${account.id})`)
    return account.id
  }

  /** Saves new transactions. They don't count until somebody has validated them. */
  function keep(workspace: number, found: BankTransaction[]) {
    const [user] = ownersOf(db, workspace)
    const owner = { workspace, user }
    db.transaction(() => {
      for (const { id, account, name, date, cents } of found) {
        const isNew = db.get(sql`insert or ignore into fromBank values (${workspace}, ${id}, null) returning id`)
        if (!isNew) continue
        const accountId = accountFor(owner, account)
        if (cents < 0) expenses.add(owner, { name, date, value: toAmount(-cents), paymentType: 'debit', accountId, validated: false })
        else db.run(sql`insert into payment (workspace, user, type, charged, fee, tip, paidOn, approved, validated, name, account)
          values (${workspace}, ${user}, 'debit', ${cents}, 0, 0, ${date}, 1, 0, ${name}, ${accountId})`)
      }
      db.run(sql`update bank set syncedOn = ${new Date()} where workspace = ${workspace}`)
      db.run(sql`insert into event (workspace, createdOn, eventType) values (${workspace}, ${new Date()}, ${DocumentEvent.SyncedWithBank})`)
    })
  }

  /** Fetches the transactions of businesses that have chosen daily updates, if the last one is a day old. */
  async function syncDaily(now = new Date()) {
    const due = db.all<{ workspace: number, key: string }>(sql`
      select workspace, key from bank join workspace on workspace.id = bank.workspace
      where business ->> 'autoSyncBankingTransactions' and ifnull(syncedOn, '') < ${new Date(now.getTime() - day)}`)
    for (const { workspace, key } of due) {
      try {
        keep(workspace, await bankProvider.transactions(key, now))
      } catch (failure) {
        console.error('A bank could not be asked:', (failure as Error).message)
      }
    }
  }
  return { keep, syncDaily }
}

/** Adds the routes that link a bank and fetch its transactions. Businesses can also have them fetched every day. */
export function bank(server: Server) {
  const { route, db, settings, closing, attention } = server
  db.run(sql`create table if not exists bank (workspace integer primary key references workspace, key text not null, syncedOn text)`)
  // Ids of all bank accounts and transactions. A transaction is imported only once, even if it is deleted here. For a bank account,
  // `account` is the money account that was created for it.
  db.run(sql`create table if not exists fromBank (
    workspace integer not null references workspace, id text not null, account integer, primary key (workspace, id)) without rowid`)
  const { keep, syncDaily } = bankEntries(server)

  const keyOf = (workspace: number) => db.get<{ key: string }>(sql`select key from bank where workspace = ${workspace}`)?.key
  const mayLink = ({ caller }: MemberContext) => caller.isOwner || roleOf(db, caller) === TeamRole.Accountant

  route('GET synctransactions', 'accounts', async (ctx): Promise<BankSyncStatus | (() => BankSyncStatus)> => {
    if (!settings.demoBank) return { notAllowed: true }
    if (!mayLink(ctx)) return { userNotAllowed: true }
    const { workspace } = ctx.caller
    const key = keyOf(workspace)
    const status = { linked: !!key, linkToken: await bankProvider.linkToken() }
    if (!key || Number(ctx.query.syncmode) !== BankSyncMode.SyncLastTransactions) return status
    const found = await bankProvider.transactions(key, new Date())
    return () => {
      keep(workspace, found)
      return status
    }
  })
  route('POST synctransactions', 'accounts', async (ctx) => {
    if (!settings.demoBank || !mayLink(ctx)) throw forbidden()
    const key = await bankProvider.link(check(v.object({ publicToken: v.string() }), ctx.body).publicToken)
    return () => { db.run(sql`insert or replace into bank (workspace, key) values (${ctx.caller.workspace}, ${key})`) }
  })
  route('DELETE synctransactions', 'accounts', async (ctx) => {
    if (!mayLink(ctx)) throw forbidden()
    const key = keyOf(ctx.caller.workspace)
    if (key) await bankProvider.unlink(key)
    return () => { db.run(sql`delete from bank where workspace = ${ctx.caller.workspace}`) }
  })

  if (!settings.demoBank) return

  /** Warns if the last daily update is two days old: often the bank wants the user to sign in again. */
  attention.push((ctx) => {
    const { caller: { workspace, rights }, language } = ctx
    if (!isVisible(rights.accounts) || !mayLink(ctx)) return []
    const silent = db.get<{ syncedOn: string }>(sql`
      select syncedOn from bank join workspace on workspace.id = bank.workspace
      where bank.workspace = ${workspace} and business ->> 'autoSyncBankingTransactions' and syncedOn < ${new Date(Date.now() - 2 * day)}`)
    return silent ? [{
      focusType: 'settings-banking', id: workspace, priority: FocusPriority.SettingOnError, status: 1, img: 'settings', date: silent.syncedOn,
      title: translate(language, 'banking'), msg: translate(language, 'bankSilent'),
    }] : []
  })

  const timer = setInterval(() => syncDaily(), day / 24)
  closing.push(() => clearInterval(timer))
}

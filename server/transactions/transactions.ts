/*
 * Serves lists of expenses and incomes, separately or mixed, and validates single transactions. A
 * request's query is checked, then turned into a select that yields just kind, id and date, with
 * the caller's rights and the filters in it. `list` sorts and cuts that select to a page and
 * counts the whole, and `rowsOf` loads the records of the page and adds names. Because both kinds
 * of select have the same columns, the mixed list is their union. Changes go to the expenses or
 * incomes themselves.
 */
import * as v from 'valibot'
import { isEditable, isVisible } from '../../model/accessRights'
import { toAmount } from '../../model/cents'
import { TransactionKind, type Transaction } from '../../model/documents/payment'
import { plain } from '../../model/plain'
import { flag, moment, optionalNumber, requiredNumber } from '../../model/record'
import { noCategory, type Expense } from '../../model/transactions'
import type { Caller } from '../core/callers'
import { allOf, sql, type Sql } from '../core/database'
import type { Server } from '../core/server'
import { userNames } from '../core/members'
import { namesIn } from '../core/namesIn'
import { check, forbidden, notFound } from '../core/httpError'
import { page } from '../core/recordLists'
import { given, seenIn, ofMemberOrTeam } from '../core/rights'
import type { MemberContext } from '../core/route'
import { belongsTo, holds } from '../core/search'
import { withoutEmpty } from '../core/withoutEmpty'
import { invoicesOver, isUnbilled } from '../documents/work'
import { onDocument } from '../documents/documentStore'
import { incomeActions } from '../payments/incomes'
import { isOnline, paidFor, paymentsWithClients, type PaymentRow } from '../payments/paymentStore'

/**
 * Values arrive as text from the address, which is why `filterValidated` is 'true' or 'false'.
 * Empty ones are removed by `queryOf` before this check and count as not given.
 */
const filters = v.object({
  ...page.entries, filter: v.optional(v.string()), userIdFilter: optionalNumber, groupIdFilter: optionalNumber,
  filterValidated: v.optional(v.picklist(['true', 'false'])),
  startDate: moment, endDate: moment, categoryId: optionalNumber, projectId: optionalNumber, clientId: optionalNumber,
  excludeInvoiced: v.optional(v.string()),
})
type Filters = v.InferOutput<typeof filters>
const row = v.object({ typeId: requiredNumber, validated: flag })

/**
 * What sorting and paging need. The kind belongs to it, as an id alone can mean an expense or an
 * income.
 */
interface Found { kind: TransactionKind, id: number }
/** A transaction with the ids of the records that it names. */
interface Row extends Transaction {
  /**
   * `rowsOf` looks up names with these. It takes the ids of client, account and category out of
   * the answer again.
   */
  clientId?: number | null, accountId?: number | null, categoryId?: number | null, userId: number
}

/** Adds the routes for lists of expenses and incomes, the newest first. */
export function transactions(server: Server) {
  const { route, db, documents, money } = server

  // Builds the conditions that both kinds share. `columns` says where a kind keeps its date and
  // category and how its own text is searched; a filter that wasn't given adds no condition.
  function where({ caller: { workspace } }: MemberContext, query: Filters, columns: Record<'date' | 'category' | 'found', Sql>, owners?: typeof given) {
    const { filter, userIdFilter: member, groupIdFilter: team, filterValidated, startDate, endDate, categoryId, clientId } = query
    // The category is compared with `is`, since `noCategory` becomes null, which `=` would never
    // match. A `validated` that is null counts as false, and both dates are included in the range.
    // A search also finds what belongs to a match, such as the records of a client with that name.
    return allOf(
      ofMemberOrTeam({ member, team }, owners), categoryId && sql`${columns.category} is ${categoryId === noCategory ? null : categoryId}`,
      clientId && sql`clientId = ${clientId}`, filterValidated && sql`ifnull(validated, 0) = ${filterValidated === 'true'}`,
      startDate && sql`${columns.date} >= ${startDate}`, endDate && sql`${columns.date} <= ${endDate}`,
      filter && sql`(${columns.found} or ${belongsTo(workspace, filter)})`,
    )
  }
  // Drafts are left out. The columns have to keep the order of those in `payments`, because a
  // union matches them by position.
  const expenses = (ctx: MemberContext, query: Filters) => sql`select ${TransactionKind.Expense} as kind, id, date from expense
    where draftOn is null and ${seenIn(ctx.caller, 'expenses')} and ${where(ctx, query, { date: sql`date`, category: sql`expenseCategoryId`, found: holds(query.filter ?? '') })}
    and ${allOf(query.projectId && onDocument(query.projectId), query.excludeInvoiced === 'true' && isUnbilled('expense'))}`
  // `among` says which payments the caller may see. It is the right to incomes unless a route
  // passes another condition in its place.
  const payments = (ctx: MemberContext, query: Filters, among = seenIn(ctx.caller, 'incomes')) => sql`select ${TransactionKind.Payment} as kind, id, paidOn as date
    from ${paymentsWithClients} where approved and ${among}
    and ${where(ctx, query, { date: sql`paidOn`, category: sql`category`, found: sql`instr(plain(ifnull(name, '') || ' ' || ifnull(description, '')), ${plain(query.filter)})` }, given)}
    and ${allOf(query.projectId && paidFor(query.projectId))}`

  function list(ctx: MemberContext, query: Filters, kinds: Sql) {
    // With equal dates the higher id comes first. Without this second key the order of such rows
    // would be open, and one could appear on two pages or on none.
    const found = db.all<Found>(sql`select kind, id from (${kinds}) order by date desc, id desc limit ${query.take} offset ${query.skip}`)
    // Counts all matches, not just those of the page: with 45 matches and a `take` of 20, the
    // total is 45.
    return { items: rowsOf(ctx, found), total: db.get<{ total: number }>(sql`select count(*) as total from (${kinds})`)!.total }
  }

  /** Returns the transactions of a page, with the names of category, owner, and those linked records that the caller may see. */
  function rowsOf(ctx: MemberContext, found: Found[]): Transaction[] {
    const { caller } = ctx
    const idsOf = (wanted: TransactionKind) => found.filter(({ kind }) => kind === wanted).map(({ id }) => id)
    // Loads each kind with one query. The key has the kind in front, or an expense and an income
    // with the same id would overwrite each other.
    const rows = new Map([...expensesOf(caller, idsOf(TransactionKind.Expense)), ...paymentsOf(idsOf(TransactionKind.Payment))]
      .map((row) => [`${row.typeId} ${row.id}`, row]))
    // The queries above return rows in no promised order, so the order of the page is restored
    // from `found`.
    const all = found.map(({ kind, id }) => rows.get(`${kind} ${id}`)!)
    // Asks the kind itself for names, with the context of the caller. A record that they may not
    // see has no entry, and its name stays undefined.
    const seen = (kind: string, ids: unknown[]) => server.kinds.get(kind)!(ctx, ids)
    // Names are looked up once for the whole page, rather than for each row.
    const names = {
      client: seen('client', all.map(({ clientId }) => clientId)),
      account: seen('transactionaccounts', all.map(({ accountId }) => accountId)),
      project: seen('project', all.map(({ projectId }) => projectId)),
      category: namesIn(db, caller.workspace, sql`expensecategories`, all.map(({ categoryId }) => categoryId)),
      user: userNames(db, all.map(({ userId }) => userId)),
    }
    return all.map(({ clientId, accountId, categoryId, ...row }) => ({
      ...row, clientName: names.client.get(clientId!), accountName: names.account.get(accountId!),
      projectName: names.project.get(row.projectId!), category: names.category.get(categoryId!),
      owner: names.user.get(row.userId),
    }))
  }
  function expensesOf(caller: Caller, ids: number[]) {
    const invoices = invoicesOver(db, caller, 'expense', ids)
    return db.all<{ id: number, user: number, data: string }>(sql`
      select id, user, data from expense where id in (select value from json_each(${ids}))`).map(({ id, user, data }): Row => {
      // Taxes are taken out of the stored expense, and its category gets the name that payments
      // use.
      const { tax: _, beforeTaxes: __, expenseCategoryId: categoryId, ...expense } = JSON.parse(data) as Expense
      // The order matters: id, kind, category and user come last, so they win over fields of the
      // same name in the stored data.
      return { ...expense, ...invoices.get(id), id, typeId: TransactionKind.Expense, categoryId, userId: user }
    })
  }
  // Brings payments into the shape of expenses. A charge of zero or null leaves `amount` out, and
  // payments made online are shown as 'credit'.
  const paymentsOf = (ids: number[]) => db.all<PaymentRow & { projectId: number | null, clientId: number | null }>(sql`
    select * from ${paymentsWithClients} where id in (select value from json_each(${ids}))`).map(({
    id, name, charged, type, paidOn, validated, description, projectId, clientId, ...payment
  }): Row => ({
    id, typeId: TransactionKind.Payment, name, amount: charged ? toAmount(charged) : undefined, type: isOnline(type) ? 'credit' : type,
    date: paidOn, validated: !!validated, description,
    projectId, clientId, accountId: payment.account, categoryId: payment.category, userId: payment.user,
  }))

  const queryOf = (ctx: MemberContext) => check(filters, withoutEmpty(ctx.query))
  route('GET expenses', 'expenses', (ctx) => {
    const query = queryOf(ctx)
    return { all: list(ctx, query, expenses(ctx, query)) }
  })
  route('GET payments', 'user', (ctx) => {
    const query = queryOf(ctx)
    // The payments of a project are for members who may see the project and invoices. The right to incomes isn't needed.
    if (query.projectId && !documents.isOwn(ctx, documents.read(ctx, query.projectId).id)) throw notFound()
    // The route is open to all users, so the right is checked here: to invoices if a project is
    // given, otherwise to incomes.
    if (!isVisible(ctx.caller.rights[query.projectId ? 'invoices' : 'incomes'])) throw forbidden()
    // Takes the place of the right to incomes. It keeps payments on documents that the caller
    // can't see out of the rows and out of the total.
    const onSeen = sql`workspace = ${ctx.caller.workspace} and projectId in (select id from project where ${documents.visible(ctx)})`
    return { all: list(ctx, query, payments(ctx, query, query.projectId ? onSeen : undefined)) }
  })
  route('GET transactions', 'user', (ctx) => {
    const query = queryOf(ctx)
    // Each half brings its own check of rights, so someone without the right to incomes still gets
    // expenses.
    return { found: list(ctx, query, sql`${expenses(ctx, query)} union all ${payments(ctx, query)}`) }
  })

  /** Validates a transaction or takes that back. An expense and an income can have the same id, so `typeId` says which one it is. */
  route('PUT transaction/:id', 'user', (ctx) => {
    // Changing incomes takes the right to edit invoices, which is checked here. For an expense the
    // context is passed on to `change`.
    const { typeId, validated } = check(row, ctx.body)
    if (typeId !== TransactionKind.Payment) money.expenses.change(ctx, ctx.params.id, { validated: !!validated })
    else if (isEditable(ctx.caller.rights.invoices)) incomeActions(server).change(ctx, ctx.params.id, { validated: !!validated })
    else throw forbidden()
  })
}

import * as v from 'valibot'
import { isNewProjectId } from '../model/documents/projectId'
import { digits } from '../model/record'
import { sql, type Database } from './core/database'
import type { House } from './core/house'
import { check } from './core/refusal'

/** What happened to a document. The history names an event by its number: the text EVT.<number>, or one that several share. */
export enum DocumentEvent {
  Frozen = 1000, SentByEmail = 1001, Printed = 1002, Accepted = 1003, Declined = 1004, Canceled = 1005,
  EstimateCreated = 1007, InvoiceCreated = 1008, EstimateSource = 1009, InvoiceSource = 1010, LeadSource = 1011, JobCreated = 1015,
  JobSource = 1016, SentBySms = 1017, EstimateEdited = 1019, InvoiceEdited = 1020, OpenedByLink = 1021, Archived = 1022, InProgress = 1023,
  Done = 1024, JobEdited = 1025, AssignedTo = 1026, Todo = 1027, Blocked = 1028, Draft = 1029, Pending = 1030, Deleted = 1032,
  ContractorSigned = 1033, ClientSigned = 1034, UnassignedFrom = 1035, ReminderSent = 1038, Invoiced = 1041, ToOrder = 1042, Ordered = 1043,
  Delivered = 1044, MovedToProject = 1064, MovedOutOfProject = 1065,
  LinkShared = 2000, PdfMade = 3000, SyncedWithAccounting = 3001, Overdue = 9000,
  Payment = 10000, Refund = 10001, OnlinePayment = 10002, PaymentChanged = 10003, PaymentDeleted = 10004, OnlineRefund = 10005,
}

/** Adds an event to the history of a document; `value` is an address, a name, the id of another document or a payment. */
export function noteEvent(db: Database, project: number, eventType: DocumentEvent, value?: string | number | null) {
  db.run(sql`insert into event (workspace, project, createdOn, eventType, value)
    select workspace, id, ${new Date()}, ${eventType}, ${value && String(value)} from project where id = ${project}`)
}

/** The last one of its kind. */
export const lastEvent = (db: Database, project: number, eventType: DocumentEvent) =>
  db.get<Row>(sql`select id, createdOn, eventType, value from event where project = ${project} and eventType = ${eventType} order by id desc limit 1`)

interface Row { id: number, createdOn: string, eventType: DocumentEvent, value: string | null }

/** The table stands before the first document. */
export function eventTable(db: Database) {
  db.run(sql`create table if not exists event (
    id integer primary key autoincrement, workspace integer not null references workspace, project integer references project,
    createdOn text not null, eventType integer not null, value text)`)
  db.run(sql`create index if not exists event_project on event (project)`)
  db.run(sql`create index if not exists event_type on event (workspace, eventType)`)
}

export function eventLog({ route, db, documents }: House) {
  const newest = v.object({ type: digits, take: v.optional(digits, 50) })

  /** The newest events of one kind of the whole business. */
  route('GET eventlog', 'user', ({ caller, query }) => {
    const { type, take } = check(newest, query)
    return db.all<Row>(sql`select id, createdOn, eventType, value from event
      where workspace = ${caller.workspace} and eventType = ${type} order by id desc limit ${Math.min(Math.max(take, 0), 1000)}`)
  })

  /** The history is for the own business alone: it tells addresses, prices and who looked when. */
  route('GET eventlog/:id', 'anyone', (ask) => {
    if (isNewProjectId(ask.params.id)) return []
    const { id } = documents.read(ask, ask.params.id)
    return documents.isOwn(ask, id) ? db.all<Row>(sql`select id, createdOn, eventType, value from event where project = ${id} order by id desc`) : []
  })
}

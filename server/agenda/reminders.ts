import { businessZone } from '../business/businessZone'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { isMember, ownersOf } from '../core/members'
import { translate, type TextKey } from '../core/texts'
import { isAbandoned } from '../auth/leaving'
import { settingsOf } from '../auth/user'
import { mailToClient, senderName, textToClient } from '../share/share'
import { dateInWords } from './dateInWords'

/** Number of reminders sent in a row before other requests get a turn. */
const most = 50

/** Sends clients reminders of their appointments. Checks every minute which ones are due. */
export function reminders(server: Server) {
  const { db, closing } = server
  let isAtWork = false
  let isClosed = false

  async function remindAll() {
    if (isAtWork) return
    isAtWork = true
    try {
      const now = new Date().toISOString()
      const due = db.all<{ id: number }>(sql`select id from agenda where remindOn <= ${now} order by remindOn`)
      for (const [place, { id }] of due.entries()) {
        if (place && place % most === 0) await new Promise(setImmediate)
        if (isClosed) return
        remind(server, id, now)
      }
    } catch (failure) {
      console.error('Reminders were not looked at:', failure)
    } finally {
      isAtWork = false
    }
  }
  const timer = setInterval(remindAll, 60_000)
  closing.push(() => {
    clearInterval(timer)
    isClosed = true
  })
}

/** Sends the reminder of an appointment if one is due. If several fell due while the server was off, only one is sent. */
function remind(server: Server, id: number, now: string) {
  const { db, agenda } = server
  const item = agenda.get(id)
  // The appointment may have been changed since the list of due reminders was read.
  if (!item?.remindOn || item.remindOn > now) return
  const left = item.remindsOn?.filter((moment) => moment > now) ?? []
  // Marked as done before sending, so that a mail that fails is not tried again every minute.
  db.run(sql`update agenda set data = json_set(data, '$.remindsOn', json(${left}), '$.remindOn', ${left[0] ?? null}) where id = ${id}`)
  if (item.startDate! <= now || !db.get(sql`select 1 from agenda where id = ${id} and ${agenda.takesPlace} and ${agenda.isPlanned}`)) return
  try {
    write(server, item)
  } catch (failure) {
    console.error('No reminder was sent:', (failure as Error).message)
  }
}

function write(server: Server, { id, clientId, propertyId, startDate, userId, site }: NonNullable<ReturnType<Server['agenda']['get']>>) {
  const { db, agenda, clients, settings } = server
  const client = clients.get(clientId)
  // Users without an account send no reminders: anybody could create any number of them to send spam.
  const isAccount = !!db.get(sql`select 1 from user where id = ${userId} and guest is null`)
  const workspace = agenda.workspaceOf(id)
  if (!client || client.deleted || !isAccount || isAbandoned(db, workspace)) return
  const [owner] = ownersOf(db, workspace)
  const language = settingsOf(db, owner).lang ?? 'en'
  // The answers of clients go to the sender, so that can't be a member who has left.
  const sender = { workspace, user: isMember(db, workspace, userId) ? userId : owner }
  // Clients with several properties need to know which one is meant.
  const property = clients.get(propertyId)
  const place = [property?.addressLine1, property?.city].filter(Boolean).join(', ')
  const words: Record<string, string> = {
    CLIENT_NAME: client.name ?? '', BUSINESS_NAME: senderName(db, sender),
    DATE: dateInWords(startDate!, language, businessZone(db, workspace)) + (place && ` (${place})`),
  }
  const fill = (key: TextKey) => translate(language, key).replace(/\[(\w+)\]/g, (_, word) => words[word].replace(/\s+/g, ' '))
  const [subject, body] = [fill('appointmentSubject'), fill('appointmentBody')]
  // Without a request, the address for links is the configured one, or else the one stored with the appointment.
  const core = { ...server, settings: { ...settings, address: settings.address ?? site ?? undefined } }
  const ctx = { caller: sender, language, who: `account ${userId}` }
  if (client.email) mailToClient(core, ctx, { email: client.email, subject, body })
  else if (client.tel1) textToClient(core, ctx, { phone: client.tel1, body })
}

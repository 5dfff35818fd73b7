import * as v from 'valibot'
import { NotificationTopic } from '../../model/notifications'
import { AgendaStatus, longestSpan } from '../../model/agenda'
import { ShareAction, shareRequestRecord, type ShareRequest } from '../../model/documents/shareAction'
import { optionalNumber, requiredMoment } from '../../model/record'
import type { Availabilities, Schedule } from '../../model/schedule'
import { isAbandoned } from '../auth/leaving'
import { businessZone } from '../business/businessZone'
import { tellMembers } from '../business/notifications'
import { attempts, perAddressLimit } from '../core/attempts'
import { sql } from '../core/database'
import type { House } from '../core/house'
import { check, notFound, Refusal } from '../core/refusal'
import type { MemberAsk } from '../core/route'
import { siteOf } from '../core/site'
import { say } from '../core/texts'
import { newSecret } from '../core/tokens'
import { withoutEmpty } from '../core/withoutEmpty'
import { mailToClient, textToClient } from '../share/share'
import { dateInWords } from './dateInWords'
import { freeSlots, freeSpans } from './freeTimes'
import { shownMembers } from './shownMembers'

interface Link { share: string, workspace: number, user: number, client: number, agenda: number | null, booked: number }

const { Confirmed, ToConfirm, ToSchedule } = AgendaStatus
const slot = v.object({ dateTime: requiredMoment, durationSec: optionalNumber })
const range = v.object({
  startDate: requiredMoment, endDate: requiredMoment, impersonateUserId: optionalNumber, impersonateGroupId: optionalNumber,
})

/** Adds the routes by which clients without an account choose a time for an appointment, or confirm a proposed one. */
export function schedule(house: House) {
  const { route, db, agenda, clients, kinds, links, shareActions, settings } = house
  const tries = attempts()
  db.run(sql`create table if not exists schedule (
    share text primary key, workspace integer not null references workspace, user integer not null references user,
    client integer not null, agenda integer, booked integer not null default 0)`)

  route('GET availabilities', 'agenda', ({ caller, query }): Availabilities => {
    const { startDate, endDate, ...whose } = check(range, withoutEmpty(query))
    const [start, end] = [startDate, endDate].map((date) => Date.parse(date))
    // Searching thousands of years would block all other requests.
    if (end - start > longestSpan * 1000) throw new Refusal(400, 'invalid', 'endDate')
    const slotsOf = (user: number) => freeSpans(house, { workspace: caller.workspace, users: [user] }, { start, end })
      .map(({ start, end }) => ({ startDate: new Date(start).toISOString(), endDate: new Date(end).toISOString() }))
    return { users: shownMembers(db, caller, whose).map((userId) => ({ userId, slots: slotsOf(userId) })) }
  })

  /** The preview that the sender of a link sees before sending it. */
  route('GET schedule', 'agenda', (ask): Schedule => {
    const { agendaId } = check(v.object({ agendaId: optionalNumber }), withoutEmpty(ask.query))
    const item = agendaId ? agenda.own(ask, agendaId).entry : undefined
    return {
      slots: freeSlots(house, ask.caller, new Date(), item),
      dateTime: item?.startDate, durationSec: item?.durationSec, status: item?.status, timeZone: businessZone(db, ask.caller.workspace),
    }
  })

  const linkOf = (share: string) => {
    const link = db.get<Link>(sql`select * from schedule where share = ${share}`)
    if (!link) throw notFound()
    return link
  }
  links.push((share) => {
    const link = db.get<Link>(sql`select * from schedule where share = ${share}`)
    return link && { showroom: [link.workspace] }
  })

  function shown(link: Link): Schedule {
    const item = agenda.get(link.agenda)
    const isSet = !!item && (!!link.booked || item.status !== ToSchedule)
    const { share, workspace } = link
    const slots = isSet || isAbandoned(db, workspace) ? [] : freeSlots(house, link, new Date(), item)
    return {
      shareId: share, businessId: workspace, slots, timeZone: businessZone(db, workspace),
      ...isSet && { agendaId: item.id, status: item.status, dateTime: item.startDate, durationSec: item.durationSec },
    }
  }

  route('GET schedule/:shareId', 'public', ({ params }) => shown(linkOf(params.shareId)))

  /** Books or confirms a time. Check and booking are one transaction, so that two clients can't book the same time. */
  route('PUT schedule/:shareId', 'public', (ask) => {
    tries.count(ask.who, perAddressLimit)
    const { dateTime, durationSec } = check(slot, ask.body)
    const link = linkOf(ask.params.shareId)
    const item = agenda.get(link.agenda)
    const isSame = item?.startDate === dateTime
    // A client who got no response sends the same time again. If the appointment was deleted, the client may choose another time.
    const isBooked = !!link.booked && !!item
    if (isBooked && isSame) return shown(link)
    const isFree = () => shown(link).slots.some((free) => free.dateTime === dateTime && free.durationSec === durationSec)
    const isToConfirm = item?.status === ToConfirm
    const isOffered = isToConfirm ? isSame && !isAbandoned(db, link.workspace) : isFree()
    if (isBooked || !isOffered) throw new Refusal(409, shown(link).agendaId ? 'timeChanged' : 'timeTaken')

    const time = {
      startDate: dateTime, durationSec: isToConfirm ? item.durationSec : durationSec, status: Confirmed,
      site: siteOf(ask.request, settings.address),
    }
    const { id } = item ? agenda.put(item.id, time) : agenda.add(link, { ...time, clientId: link.client })
    db.run(sql`update schedule set agenda = ${id}, booked = 1 where share = ${link.share}`)
    tellMembers(house, ask, {
      topic: NotificationTopic.ScheduleAppointmentReceived, workspace: link.workspace, section: 'agenda',
      // The member who sent the link is notified, too.
      about: { ...agenda.get(id), userId: link.user },
      say: (language) => say(language, isSame ? 'confirmed' : 'booked', dateInWords(dateTime, language, businessZone(db, link.workspace))),
      client: link.client, path: `/agenda/${id}`, query: { agendaId: id, agendaDate: dateTime },
    })
    return shown({ ...link, agenda: id, booked: 1 })
  })

  /** Saves the appointment for a new link, at the time picked in the preview. If the client is to choose the time, it is created later. */
  function appointment(ask: MemberAsk, { agendaId, clientId, dateTime, durationSec }: ShareRequest, status: AgendaStatus) {
    const time = { ...dateTime && { startDate: dateTime, durationSec: durationSec ?? 3600 }, status }
    if (agendaId) return agenda.put(agenda.own(ask, agendaId).id, time, ask)
    if (status === ToSchedule) return undefined
    if (!dateTime) throw new Refusal(400, 'invalid', 'dateTime')
    return agenda.get(agenda.create(ask, { ...time, clientId }).id)
  }

  function on(action: ShareAction, work: (ask: MemberAsk, message: ShareRequest, client: number) => void) {
    shareActions.set(action, (ask) => {
      if (!ask.caller?.signedIn) throw new Refusal(401, 'signInAgain')
      const message = check(shareRequestRecord, ask.body)
      // Members may also write to clients whom they only see because an appointment was assigned to them.
      const { clientId: id } = message
      if (!id || !kinds.get('client')!(ask, [id]).size) throw notFound()
      work(ask as MemberAsk, message, id)
      if (message.updateEmailPhone) clients.learn(ask, id, message.email ? { email: message.email } : { tel1: message.phone })
    })
  }
  function send(ask: MemberAsk, { email, phone, subject, body, urlLabel }: ShareRequest, path?: string) {
    if (email) mailToClient(house, ask, { email, subject: subject ?? '', body: body ?? '', urlLabel, path })
    else textToClient(house, ask, { phone: phone ?? '', body: body ?? '', path })
  }

  on(ShareAction.SendAppointmentToClient, (ask, message) => {
    agenda.own(ask, message.agendaId)
    send(ask, message)
  })
  for (const [status, ...actions] of [
    [ToSchedule, ShareAction.ShareScheduleEmail, ShareAction.ShareScheduleSMS],
    [ToConfirm, ShareAction.ShareScheduleConfirmationEmail, ShareAction.ShareScheduleConfirmationSMS],
  ] as const) {
    for (const action of actions) on(action, (ask, message, client) => {
      const item = appointment(ask, message, status)
      const share = newSecret()
      const { workspace, user } = ask.caller
      db.run(sql`insert into schedule (share, workspace, user, client, agenda) values (${share}, ${workspace}, ${user}, ${client}, ${item?.id})`)
      send(ask, message, `/schedule/${share}`)
    })
  }
}

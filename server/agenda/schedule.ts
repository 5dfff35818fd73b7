/*
 * Lets a client settle an appointment through a secret link, and lets members preview and send
 * such links. Sending one saves or finds a row in the `schedule` table, which ties the secret to a
 * sender, a client and perhaps an appointment. Opening the link reads that row and the
 * appointment's status, and offers free times only while no time is set. A PUT checks the wish
 * against the same answer, saves the appointment as confirmed, writes its id into the row and
 * notifies members. So the row and the status together decide what a link can still do.
 */
import * as v from 'valibot'
import { NotificationLevel } from '../../model/notifications'
import { AgendaStatus, longestSpan } from '../../model/agenda'
import { ShareAction, shareRequestRecord, type ShareRequest } from '../../model/documents/shareAction'
import { optionalNumber, requiredMoment } from '../../model/record'
import type { Availabilities, Schedule } from '../../model/schedule'
import { isAbandoned } from '../auth/leaving'
import { businessZone } from '../business/businessZone'
import { notifyMembers } from '../business/notifications'
import { rateLimiter, perAddressLimit } from '../core/rateLimiter'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { check, notFound, HttpError } from '../core/httpError'
import type { MemberContext } from '../core/route'
import { siteOf } from '../core/site'
import { translate } from '../core/texts'
import { newSecret } from '../core/tokens'
import { withoutEmpty } from '../core/withoutEmpty'
import { mailToClient, textToClient } from '../share/share'
import { dateInWords } from './dateInWords'
import { freeSlots, freeSpans } from './freeTimes'
import { shownMembers } from './shownMembers'

/**
 * `agenda` is null as long as the client has been sent a choice of times without an appointment
 * behind it. The first booking fills it in.
 */
interface Link { share: string, workspace: number, user: number, client: number, agenda: number | null }

const { Confirmed, ToConfirm, ToSchedule } = AgendaStatus
/**
 * The duration may be missing when a proposed time is confirmed, as the stored one is used then. A
 * booking without it matches no slot and is refused.
 */
const slot = v.object({ dateTime: requiredMoment, durationSec: optionalNumber })
const range = v.object({
  startDate: requiredMoment, endDate: requiredMoment, impersonateUserId: optionalNumber, impersonateGroupId: optionalNumber,
})

/** Adds the routes by which clients without an account choose a time for an appointment, or confirm a proposed one. */
export function schedule(server: Server) {
  const { route, db, agenda, clients, kinds, links, shareActions, settings } = server
  const tries = rateLimiter()
  db.run(sql`create table if not exists schedule (
    share text primary key, workspace integer not null references workspace, user integer not null references user,
    client integer not null, agenda integer)`)
  db.run(sql`create index if not exists schedule_client on schedule (client)`)

  route('GET availabilities', 'agenda', ({ caller, query }): Availabilities => {
    const { startDate, endDate, ...whose } = check(range, withoutEmpty(query))
    const [start, end] = [startDate, endDate].map((date) => Date.parse(date))
    // Searching thousands of years would block all other requests.
    if (end - start > longestSpan * 1000) throw new HttpError(400, 'invalid', 'endDate')
    // Asks for one member at a time, because `freeSpans` returns the times at which all given
    // users are free together. Open from 8:00 to 17:00 with an appointment from 10:00 to 11:00
    // gives 8:00 to 10:00 and 11:00 to 17:00. No travel time is kept free here, unlike in
    // `freeSlots`.
    const slotsOf = (user: number) => freeSpans(server, { workspace: caller.workspace, users: [user] }, { start, end })
      .map(({ start, end }) => ({ startDate: new Date(start).toISOString(), endDate: new Date(end).toISOString() }))
    return { users: shownMembers(db, caller, whose).map((userId) => ({ userId, slots: slotsOf(userId) })) }
  })

  /** The preview that the sender of a link sees before sending it. */
  route('GET schedule', 'agenda', (ctx): Schedule => {
    const { agendaId } = check(v.object({ agendaId: optionalNumber }), withoutEmpty(ctx.query))
    // Without an appointment, the slots get the member's default duration, or else one hour.
    // Unlike `shown`, the preview also lists slots for an appointment that already has a time, so
    // that the sender can pick another.
    const item = agendaId ? agenda.own(ctx, agendaId).entry : undefined
    return {
      slots: freeSlots(server, ctx.caller, new Date(), item),
      dateTime: item?.startDate, durationSec: item?.durationSec, status: item?.status, timeZone: businessZone(db, ctx.caller.workspace),
    }
  })

  const linkOf = (share: string) => {
    const link = db.get<Link>(sql`select * from schedule where share = ${share}`)
    if (!link) throw notFound()
    return link
  }
  // An unknown secret gives an empty result here, where `linkOf` would throw.
  links.push((share) => {
    const link = db.get<Link>(sql`select * from schedule where share = ${share}`)
    return link && { showroom: [link.workspace] }
  })

  function shown(link: Link): Schedule {
    const item = agenda.get(link.agenda)
    // Any status but `ToSchedule` counts as set, a canceled appointment included. Its link then
    // shows the appointment and an empty list of slots, which also makes `isFree` below refuse
    // every time.
    const isSet = !!item && item.status !== ToSchedule
    const { share, workspace } = link
    const slots = isSet || isAbandoned(db, workspace) ? [] : freeSlots(server, link, new Date(), item)
    return {
      shareId: share, businessId: workspace, slots, timeZone: businessZone(db, workspace),
      ...isSet && { agendaId: item.id, status: item.status, dateTime: item.startDate, durationSec: item.durationSec },
    }
  }

  route('GET schedule/:shareId', 'public', ({ params }) => shown(linkOf(params.shareId)))

  /** Books or confirms a time. Check and booking are one transaction, so that two clients can't book the same time. */
  route('PUT schedule/:shareId', 'public', (ctx) => {
    // Counted before the link is looked up, so that requests with unknown secrets use up the
    // limit, too.
    tries.count(ctx.who, perAddressLimit)
    const { dateTime, durationSec } = check(slot, ctx.body)
    const link = linkOf(ctx.params.shareId)
    const item = agenda.get(link.agenda)
    const isSame = item?.startDate === dateTime
    // A client who got no response sends the same time again.
    if (isSame && item.status === Confirmed) return shown(link)
    // Computes the slots anew, as the client's page may be old. The duration has to match as well:
    // if 9:00 is offered for 3600 seconds, a request for 9:00 with 7200 is refused.
    const isFree = () => shown(link).slots.some((free) => free.dateTime === dateTime && free.durationSec === durationSec)
    const isToConfirm = item?.status === ToConfirm
    // A proposed time is accepted only unchanged, and without asking whether it is free. Any other
    // booking has to hit a slot on offer.
    const isOffered = isToConfirm ? isSame && !isAbandoned(db, link.workspace) : isFree()
    // `shown` returns an `agendaId` only for an appointment that is set. The client thus learns
    // whether the appointment itself has changed or the wanted slot is gone.
    if (!isOffered) throw new HttpError(409, shown(link).agendaId ? 'timeChanged' : 'timeTaken')

    // For a proposed time, the duration in the request was not checked, so the stored one is kept.
    const time = {
      startDate: dateTime, durationSec: isToConfirm ? item.durationSec : durationSec, status: Confirmed,
      site: siteOf(ctx.request, settings.address),
    }
    const { id } = item ? agenda.put(item.id, time) : agenda.add(link, { ...time, clientId: link.client })
    // From now on the link leads to this appointment, and opening it again offers no more slots.
    db.run(sql`update schedule set agenda = ${id} where share = ${link.share}`)
    notifyMembers(server, ctx, {
      channel: NotificationLevel.Email, workspace: link.workspace, section: 'agenda',
      // The member who sent the link is notified, too.
      about: { ...agenda.get(id), userId: link.user },
      text: (language) => translate(language, isSame ? 'confirmed' : 'booked', dateInWords(dateTime, language, businessZone(db, link.workspace))),
      client: clients.get(link.client)?.name, path: `/agenda/${id}`, query: { agendaId: id, agendaDate: dateTime },
    })
    // `link` was read before the update and may still hold null, so the new id is passed along.
    return shown({ ...link, agenda: id })
  })

  /** Saves the appointment for a new link, at the time picked in the preview. If the client is to choose the time, it is created later. */
  function appointment(ctx: MemberContext, { agendaId, clientId, dateTime, durationSec }: ShareRequest, status: AgendaStatus) {
    // Without `dateTime`, neither start nor duration is part of the change, only the status.
    const time = { ...dateTime && { startDate: dateTime, durationSec: durationSec ?? 3600 }, status }
    if (agendaId) return agenda.put(agenda.own(ctx, agendaId).id, time, ctx)
    if (status === ToSchedule) return undefined
    if (!dateTime) throw new HttpError(400, 'invalid', 'dateTime')
    return agenda.get(agenda.create(ctx, { ...time, clientId }).id)
  }

  // Registers the work for one share action behind common checks: a signed-in member, a valid
  // message and a client whom the member may write to. Contact details are learned last, so a
  // failure in `work` leaves the client unchanged.
  function on(action: ShareAction, work: (ctx: MemberContext, message: ShareRequest, client: number) => void) {
    shareActions.set(action, (ctx) => {
      if (!ctx.caller?.signedIn) throw new HttpError(401, 'signInAgain')
      const message = check(shareRequestRecord, ctx.body)
      // Members may also write to clients whom they only see because an appointment was assigned to them.
      const { clientId: id } = message
      if (!id || !kinds.get('client')!(ctx, [id]).size) throw notFound()
      work(ctx as MemberContext, message, id)
      const { email, phone, updateEmailPhone } = message
      const stored = clients.get(id)!
      // A stored address or number stays, because the message may have gone to somebody else in the family.
      if (updateEmailPhone && !(email ? stored.email : stored.tel1)) clients.learn(ctx, id, email ? { email } : { tel1: phone })
    })
  }
  // An email address takes precedence over a phone number, as it does when contact details are
  // learned above.
  function send(ctx: MemberContext, { email, phone, subject, body, urlLabel }: ShareRequest, path?: string) {
    if (email) mailToClient(server, ctx, { email, subject: subject ?? '', body: body ?? '', urlLabel, path })
    else textToClient(server, ctx, { phone: phone ?? '', body: body ?? '', path })
  }

  // Sends a plain message: no path is passed, and no row is added to `schedule`.
  on(ShareAction.SendAppointmentToClient, (ctx, message) => {
    agenda.own(ctx, message.agendaId)
    send(ctx, message)
  })
  for (const [status, ...actions] of [
    [ToSchedule, ShareAction.ShareScheduleEmail, ShareAction.ShareScheduleSMS],
    [ToConfirm, ShareAction.ShareScheduleConfirmationEmail, ShareAction.ShareScheduleConfirmationSMS],
  ] as const) {
    for (const action of actions) on(action, (ctx, message, client) => {
      // Comes first, because the appointment's id is part of what identifies a link.
      const item = appointment(ctx, message, status)
      const { workspace, user } = ctx.caller
      // Sent again, for example as a text message, the link stays the same. A second link could book a second appointment.
      const known = db.get<Link>(sql`select * from schedule
        where client = ${client} and workspace = ${workspace} and user = ${user} and agenda is ${item?.id}`)
      // The lookup uses `is`, since `=` never matches null in SQL and a link without an
      // appointment would not be found again. Once that link is booked, its row holds an id, so
      // the next request for a free choice gets a new secret.
      const share = known?.share ?? newSecret()
      if (!known) db.run(sql`insert into schedule (share, workspace, user, client, agenda) values (${share}, ${workspace}, ${user}, ${client}, ${item?.id})`)
      send(ctx, message, `/schedule/${share}`)
    })
  }
}

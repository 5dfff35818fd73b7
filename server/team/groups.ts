import * as v from 'valibot'
import { requiredNumber } from '../../model/record'
import { userGroup, userGroupLink } from '../../model/team'
import { groupAnswer, type Team } from './colleagues'
import { callerIn } from '../core/callers'
import { sql } from '../core/database'
import type { House } from '../core/house'
import { isMember } from '../core/members'
import { check, forbidden, notFound } from '../core/refusal'
import type { MemberAsk } from '../core/route'

/** Adds the routes for teams, and for hidden groups of people to whom one document was given. */
export function groups({ route, db, documents, agenda }: House) {
  /** Returns a group, and the request as if sent in the group's business: the settings show the teams of all businesses of the user. */
  function groupOf(ask: MemberAsk, id: unknown) {
    const { user } = ask.caller
    const group = db.get<Team>(sql`
      select * from team where id = ${Number(id)} and workspace in (select workspace from member where user = ${user})`)
    if (!group) throw notFound()
    return { group, there: { ...ask, caller: callerIn(db, user, group.workspace) } }
  }

  /**
   * Refuses callers who may not change a group. Teams are changed by owners, the group of a document by everybody who may change the
   * document. Members of any other group see all records that the group was given, so the caller must be allowed to change all of these.
   */
  function own(ask: MemberAsk, { id, isVisible, project }: Pick<Team, 'isVisible' | 'project'> & { id?: number }) {
    if (isVisible && !ask.caller.isOwner) throw forbidden()
    if (!isVisible && project) documents.own(ask, project)
    if (isVisible || project || ask.caller.isOwner) return
    const isGiven = sql`workspace = ${ask.caller.workspace} and assigneeGroupId = ${id}`
    for (const given of db.all<{ id: number }>(sql`select id from project where ${isGiven}`)) documents.own(ask, given.id)
    for (const given of db.all<{ id: number }>(sql`select id from agenda where ${isGiven}`)) agenda.own(ask, given.id)
  }

  function save(ask: MemberAsk, old?: Team) {
    const sent = check(v.partial(userGroup), ask.body)
    const isVisible = Number(sent.isVisible ?? old?.isVisible ?? true) as 0 | 1
    const next = {
      name: sent.userName ?? old?.name ?? null, color: sent.color ?? old?.color ?? null,
      isVisible, project: isVisible ? null : Number(sent.projectId ?? old?.project) || null,
    }
    if (old) own(ask, old)
    own(ask, next)
    const { id } = old ?? db.get<Team>(sql`insert into team (workspace) values (${ask.caller.workspace}) returning id`)!
    return groupAnswer(db, db.get<Team>(sql`update team set name = ${next.name}, color = ${next.color}, isVisible = ${next.isVisible},
      project = ${next.project} where id = ${id} returning *`)!)
  }

  route('POST group', 'account', (ask) => save(ask))
  route('PUT group', 'account', (ask) => {
    const { group, there } = groupOf(ask, check(v.object({ id: requiredNumber }), ask.body).id)
    return save(there, group)
  })
  // Only hides the team, so that its members keep the records that were given to it.
  route('DELETE group/:id', 'account', (ask) => {
    const { group, there } = groupOf(ask, ask.params.id)
    own(there, group)
    db.run(sql`update team set isVisible = 0 where id = ${group.id}`)
  })

  route('GET usergroup/:id', 'account', (ask) => groupAnswer(db, groupOf(ask, ask.params.id).group))
  route('POST usergroup', 'account', (ask) => {
    const { id, userId, groupId } = check(userGroupLink, ask.body)
    const { group, there } = groupOf(ask, id)
    own(there, group)
    if (userId && !isMember(db, group.workspace, Number(userId))) throw notFound()
    // Without a `userId`, all members of the team `groupId` are added.
    const users = userId ? sql`select ${Number(userId)}` : sql`
      select user from teammate join team on team.id = team where team = ${groupId} and workspace = ${group.workspace}`
    const added = db.all<{ user: number }>(sql`insert or ignore into teammate (team, user) select ${group.id}, * from (${users}) returning user`)
    // Somebody who joins a team isn't notified of all its jobs, only of the job for which a hidden group was made.
    if (!group.isVisible) for (const { user } of added) documents.tellNewMember(there, group.id, user)
  })
  route('DELETE usergroup/:id', 'account', (ask) => {
    const { group, there } = groupOf(ask, ask.params.id)
    own(there, group)
    db.run(sql`delete from teammate where team = ${group.id} and user = ${Number(check(userGroupLink, ask.body).userId)}`)
  })
}

import * as v from 'valibot'
import { requiredNumber } from '../../model/record'
import { userGroup, userGroupLink } from '../../model/team'
import { groupAnswer, type Team } from './colleagues'
import { callerIn } from '../core/callers'
import { sql } from '../core/database'
import type { Server } from '../core/server'
import { isMember } from '../core/members'
import { check, forbidden, notFound } from '../core/httpError'
import type { MemberContext } from '../core/route'

/** Adds the routes for teams, and for hidden groups of people to whom one document was given. */
export function groups({ route, db, documents, agenda }: Server) {
  /** Returns a group, and the request as if sent in the group's business: the settings show the teams of all businesses of the user. */
  function groupOf(ctx: MemberContext, id: unknown) {
    const { user } = ctx.caller
    const group = db.get<Team>(sql`
      select * from team where id = ${Number(id)} and workspace in (select workspace from member where user = ${user})`)
    if (!group) throw notFound()
    return { group, there: { ...ctx, caller: callerIn(db, user, group.workspace) } }
  }

  /**
   * Refuses callers who may not change a group. Teams are changed by owners, the group of a document by everybody who may change the
   * document. Members of any other group see all records that the group was given, so the caller must be allowed to change all of these.
   */
  function own(ctx: MemberContext, { id, isVisible, project }: Pick<Team, 'isVisible' | 'project'> & { id?: number }) {
    if (isVisible && !ctx.caller.isOwner) throw forbidden()
    if (!isVisible && project) documents.own(ctx, project)
    if (isVisible || project || ctx.caller.isOwner) return
    const isGiven = sql`workspace = ${ctx.caller.workspace} and assigneeGroupId = ${id}`
    for (const given of db.all<{ id: number }>(sql`select id from project where ${isGiven}`)) documents.own(ctx, given.id)
    for (const given of db.all<{ id: number }>(sql`select id from agenda where ${isGiven}`)) agenda.own(ctx, given.id)
  }

  function save(ctx: MemberContext, old?: Team) {
    const sent = check(v.partial(userGroup), ctx.body)
    const isVisible = Number(sent.isVisible ?? old?.isVisible ?? true) as 0 | 1
    const next = {
      name: sent.userName ?? old?.name ?? null, color: sent.color ?? old?.color ?? null,
      isVisible, project: isVisible ? null : Number(sent.projectId ?? old?.project) || null,
    }
    if (old) own(ctx, old)
    own(ctx, next)
    const { id } = old ?? db.get<Team>(sql`insert into team (workspace) values (${ctx.caller.workspace}) returning id`)!
    return groupAnswer(db, db.get<Team>(sql`update team set name = ${next.name}, color = ${next.color}, isVisible = ${next.isVisible},
      project = ${next.project} where id = ${id} returning *`)!)
  }

  route('POST group', 'account', (ctx) => save(ctx))
  route('PUT group', 'account', (ctx) => {
    const { group, there } = groupOf(ctx, check(v.object({ id: requiredNumber }), ctx.body).id)
    return save(there, group)
  })
  // Only hides the team, so that its members keep the records that were given to it.
  route('DELETE group/:id', 'account', (ctx) => {
    const { group, there } = groupOf(ctx, ctx.params.id)
    own(there, group)
    db.run(sql`update team set isVisible = 0 where id = ${group.id}`)
  })

  route('GET usergroup/:id', 'account', (ctx) => groupAnswer(db, groupOf(ctx, ctx.params.id).group))
  route('POST usergroup', 'account', (ctx) => {
    const { id, userId, groupId } = check(userGroupLink, ctx.body)
    const { group, there } = groupOf(ctx, id)
    own(there, group)
    if (userId && !isMember(db, group.workspace, Number(userId))) throw notFound()
    // Without a `userId`, all members of the team `groupId` are added.
    const users = userId ? sql`select ${Number(userId)}` : sql`
      select user from teammate join team on team.id = team where team = ${groupId} and workspace = ${group.workspace}`
    const added = db.all<{ user: number }>(sql`insert or ignore into teammate (team, user) select ${group.id}, * from (${users}) returning user`)
    // Somebody who joins a team isn't notified of all its jobs, only of the job for which a hidden group was made.
    if (!group.isVisible) for (const { user } of added) documents.notifyNewMember(there, group.id, user)
  })
  route('DELETE usergroup/:id', 'account', (ctx) => {
    const { group, there } = groupOf(ctx, ctx.params.id)
    own(there, group)
    db.run(sql`delete from teammate where team = ${group.id} and user = ${Number(check(userGroupLink, ctx.body).userId)}`)
  })
}

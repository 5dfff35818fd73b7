import * as v from 'valibot'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import { answerRecord, questionRecord, voteRecord, type QuestionEntry } from '../../model/help'
import { rateLimiter } from '../core/rateLimiter'
import { literal, sql } from '../core/database'
import type { Server } from '../core/server'
import { ownWorkspace, userNames } from '../core/members'
import { check, notFound } from '../core/httpError'
import { page } from '../core/recordLists'
import type { RequestContext, MemberContext } from '../core/route'
import { holds } from '../core/search'
import { withoutEmpty } from '../core/withoutEmpty'

const isAsked = sql`typeId = ${literal(ProjectType.HelpQuestion)} and status <> ${literal(ProjectStatus.Deleted)}`

/** Adds the routes of the public forum: questions, answers and votes. Everybody can read, only accounts can write. */
export function help(server: Server) {
  const { route, db, documents } = server
  // The last vote of an account counts.
  db.run(sql`create table if not exists vote (
    project integer not null references project on delete cascade, user integer not null references user on delete cascade,
    vote integer not null, primary key (project, user)) without rowid`)
  db.run(sql`create index if not exists vote_user on vote (user)`)
  db.run(sql`create index if not exists project_asked on project (id, found) where ${isAsked}`)
  const votes = sql`(select ifnull(sum(vote), 0) from vote where vote.project = project.id)`

  function questions(filter: string | undefined, { skip, take }: v.InferOutput<typeof page>) {
    const isFound = filter ? sql`(${holds(filter)} or instr(lower(data ->> 'description'), ${filter.toLowerCase()}))` : sql`1`
    const found = db.all<{ id: number, total: number }>(sql`
      select id, count(*) over () as total from project where ${isAsked} and ${isFound} order by id desc limit ${take} offset ${skip}`)
    const rows = db.all<{ id: number, share: string, user: number, name: string, createdOn: string, votes: number }>(sql`
      select id, share, user, name, data ->> 'createdOn' as createdOn, ${votes} as votes from project
      where id in (select value from json_each(${found.map(({ id }) => id)})) order by id desc`)
    const names = userNames(db, rows.map(({ user }) => user))
    const items = rows.map(({ share, user, ...row }): QuestionEntry => ({ ...row, shareId: share, isShared: true, owner: names.get(user) }))
    return { items, total: found.at(0)?.total ?? 0 }
  }

  route('GET questions', 'anyone', ({ query }) => {
    const { filter, ...rest } = withoutEmpty(query)
    const found = questions(filter, check(page, rest))
    return filter ? { found } : { all: found }
  })

  const posts = rateLimiter()
  /** Returns the id of the question or answer with this share id; refuses other documents. */
  function post(ctx: RequestContext, ...types: ProjectType[]) {
    const { id, typeId } = documents.read(ctx, ctx.params.shareId)
    if (!types.includes(typeId!)) throw notFound()
    return id
  }
  /** Saves a question or answer in the writer's own workspace, not at an employer's, so that it is deleted with their account. */
  function publish(ctx: MemberContext, typeId: ProjectType, content: object) {
    posts.count(ctx.who, 10)
    const caller = { ...ctx.caller, workspace: ownWorkspace(db, ctx.caller.user) ?? ctx.caller.workspace }
    const { id } = documents.add(caller, { ...content, typeId, status: ProjectStatus.Draft, createdOn: new Date().toISOString() })
    return { id, shareId: documents.share({ ...ctx, caller }, id) }
  }

  route('POST question', 'account', (ctx) => publish(ctx, ProjectType.HelpQuestion, check(questionRecord, ctx.body)))
  route('POST answer/:shareId', 'account', (ctx) =>
    publish(ctx, ProjectType.HelpAnswer, { ...check(answerRecord, ctx.body), parentProjectId: post(ctx, ProjectType.HelpQuestion) }))

  /** Returns the question and its answers, those with the most votes first. */
  route('GET answer/:shareId', 'anyone', (ctx) => {
    const question = post(ctx, ProjectType.HelpQuestion)
    return {
      answers: db.all<{ shareId: string, votes: number }>(sql`
        select share as shareId, ${votes} as votes from project
        where (id = ${question} or parentProjectId = ${question} and typeId = ${ProjectType.HelpAnswer}) and status <> ${ProjectStatus.Deleted}
        order by votes desc, id`),
    }
  })

  route('POST vote/:shareId', 'account', (ctx) => {
    const id = post(ctx, ProjectType.HelpQuestion, ProjectType.HelpAnswer)
    const { vote } = check(voteRecord, ctx.body)
    db.run(sql`insert or replace into vote values (${id}, ${ctx.caller.user}, ${vote})`)
    return db.get<{ votes: number }>(sql`select ${votes} as votes from project where id = ${id}`)
  })
}

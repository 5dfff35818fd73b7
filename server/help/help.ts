import * as v from 'valibot'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import { answerRecord, questionRecord, voteRecord, type QuestionEntry } from '../../model/help'
import { attempts } from '../core/attempts'
import { literal, sql } from '../core/database'
import type { House } from '../core/house'
import { ownWorkspace, userNames } from '../core/members'
import { check, notFound } from '../core/refusal'
import { page } from '../core/recordLists'
import type { Ask, MemberAsk } from '../core/route'
import { holds } from '../core/search'
import { withoutEmpty } from '../core/withoutEmpty'

const isAsked = sql`typeId = ${literal(ProjectType.HelpQuestion)} and status <> ${literal(ProjectStatus.Deleted)}`

/** Adds the routes of the public forum: questions, answers and votes. Everybody can read, only accounts can write. */
export function help(house: House) {
  const { route, db, documents } = house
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

  const posts = attempts()
  /** Returns the id of the question or answer with this share id; refuses other documents. */
  function post(ask: Ask, ...types: ProjectType[]) {
    const { id, typeId } = documents.read(ask, ask.params.shareId)
    if (!types.includes(typeId!)) throw notFound()
    return id
  }
  /** Saves a question or answer in the writer's own workspace, not at an employer's, so that it is deleted with their account. */
  function publish(ask: MemberAsk, typeId: ProjectType, content: object) {
    posts.count(ask.who, 10)
    const caller = { ...ask.caller, workspace: ownWorkspace(db, ask.caller.user) ?? ask.caller.workspace }
    const { id } = documents.add(caller, { ...content, typeId, status: ProjectStatus.Draft, createdOn: new Date().toISOString() })
    return { id, shareId: documents.share({ ...ask, caller }, id) }
  }

  route('POST question', 'account', (ask) => publish(ask, ProjectType.HelpQuestion, check(questionRecord, ask.body)))
  route('POST answer/:shareId', 'account', (ask) =>
    publish(ask, ProjectType.HelpAnswer, { ...check(answerRecord, ask.body), parentProjectId: post(ask, ProjectType.HelpQuestion) }))

  /** Returns the question and its answers, those with the most votes first. */
  route('GET answer/:shareId', 'anyone', (ask) => {
    const question = post(ask, ProjectType.HelpQuestion)
    return {
      answers: db.all<{ shareId: string, votes: number }>(sql`
        select share as shareId, ${votes} as votes from project
        where (id = ${question} or parentProjectId = ${question} and typeId = ${ProjectType.HelpAnswer}) and status <> ${ProjectStatus.Deleted}
        order by votes desc, id`),
    }
  })

  route('POST vote/:shareId', 'account', (ask) => {
    const id = post(ask, ProjectType.HelpQuestion, ProjectType.HelpAnswer)
    const { vote } = check(voteRecord, ask.body)
    db.run(sql`insert or replace into vote values (${id}, ${ask.caller.user}, ${vote})`)
    return db.get<{ votes: number }>(sql`select ${votes} as votes from project where id = ${id}`)
  })
}

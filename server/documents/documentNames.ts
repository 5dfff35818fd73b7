import type { Project } from '../../model/documents/project'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { isOffer, ProjectType } from '../../model/documents/projectType'
import { sql, type Database } from '../core/database'
import { translate, type Language } from '../core/texts'
import type { Documents } from './documentStore'

/** Types that share one sequence of numbers. The name of an estimate or invoice is its number; other documents have free names. */
const sequences = [[ProjectType.Estimate, ProjectType.BidResponse], [ProjectType.Invoice]]
const sequenceOf = (typeId: Project['typeId']) => sequences.find((types) => types.some((type) => type === typeId))
const isOneOf = (types: ProjectType[]) => sql`typeId in (select value from json_each(${types}))`

/** Tells whether another estimate or invoice of the business has this number. Deleted and replaced ones don't count. */
export function isNameTaken(db: Database, workspace: number, { typeId, name }: Project, except = 0) {
  const types = sequenceOf(typeId)
  return !!name && !!types && !!db.get(sql`select id from project
    where workspace = ${workspace} and ${isOneOf(types)} and name = ${name} and replacedBy is null and status <> ${ProjectStatus.Deleted}
    and id <> ${except}`)
}

/**
 * Returns the number of a new estimate or invoice: `wanted` if it is free, otherwise the next one in the style of the newest, such as
 * "2026-0016" after "2026-0015". Other documents keep their name.
 */
export function freeName(db: Database, workspace: number, typeId: ProjectType, wanted?: string | null) {
  const types = sequenceOf(typeId)
  if (!types || (wanted && !isNameTaken(db, workspace, { typeId, name: wanted }))) return wanted
  const all = sql`from project where workspace = ${workspace} and ${isOneOf(types)}`
  // "Roof 2" is a name. "Smith2" is one, too, unless there are no other numbers. "150-2" is a part of "150", but "26-1" begins a new year.
  const newest = db.get<{ name: string }>(sql`
    select name ${all} and replacedBy is null and name glob '*[0-9]' and name not glob '* *'
    and not (name glob '*-[2-9]' and rtrim(name, '0123456789') in (select name || '-' ${all} and name is not null))
    order by name glob '*[a-z][2-9]', id desc limit 1`)?.name ?? '0'
  const [digits] = /\d{1,9}$/.exec(newest)!
  const prefix = newest.slice(0, -digits.length)
  const rest = sql`substr(name, length(${prefix}) + 1)`
  const { last } = db.get<{ last: number }>(sql`
    select max(cast(${rest} as integer)) as last ${all} and instr(name, ${prefix}) = 1 and ${rest} not glob '*[^0-9]*' and length(${rest}) < 10`)!
  return prefix + String((last ?? 0) + 1).padStart(digits.length, '0')
}

/**
 * Gives new numbers to documents that a guest has brought into an account where their numbers are taken: both count from 1. Sent documents
 * keep their numbers, because the clients know them.
 */
export function renumberDuplicates(db: Database, documents: Pick<Documents, 'find' | 'put'>, workspace: number) {
  const doubled = db.all<{ typeId: ProjectType, name: string }>(sql`
    select typeId, name from project where workspace = ${workspace} and replacedBy is null and name <> '' group by typeId, name having count(*) > 1`)
  for (const { typeId, name } of doubled) {
    // The newest ones come first: usually, these are those of the guest.
    for (const { id, isFrozen } of documents.find(sql`workspace = ${workspace} and typeId = ${typeId} and name = ${name}`).toReversed()) {
      const isTaken = !isFrozen && isNameTaken(db, workspace, { typeId, name }, id)
      if (isTaken) documents.put(id, { name: freeName(db, workspace, typeId) })
    }
  }
}

/** Returns the name for a job or project made from a document. For a mere number, that is the name of its only section or "Estimate 12". */
export function nameAfter(language: Language, { typeId, name, design }: Project) {
  const isNumber = (isOffer(typeId) || typeId === ProjectType.Invoice) && !!name && !/\p{L}/u.test(name)
  const [section, another] = design?.children ?? []
  if (isNumber && section?.name && !another) return section.name
  return isNumber ? translate(language, typeId === ProjectType.Invoice ? 'invoiceFile' : 'estimateFile', name) : name
}

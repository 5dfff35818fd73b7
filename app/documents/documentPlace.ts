import { isOthers } from '../../model/documents/frozen'
import { isVisible } from '../../model/accessRights'
import { addressParams } from '../core/navigation/addressParams'
import { navigateTo, updateUrl, urlSimplified } from '../core/navigation/navigation'
import { hasScreen } from '../core/navigation/router'
import type { TextKey } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import type { DocumentRecords } from './documentRecords'
import { keyOf } from './projectService'

const titles: Record<string, TextKey> = {
  invoice: 'MENU.INVOICE', job: 'PROJECT.JOB', project: 'PROJECT.REPORT', request: 'PROJECT.REQUEST',
}

/** The address of a document's screen, and the menu of the screens that belong to the same document. */
export function documentPlace(baseUrl: string, records: DocumentRecords) {
  const getActiveProjectId = () => addressParams().projectId
  const getActiveParentProjectId = () => addressParams().parentprojectid

  /** Splits the address: /project/props/12 has the root "project" and the sub "props". */
  function getUrlDetails() {
    const pieces = urlSimplified().split('?')[0].split('/')
    return { root: pieces[1], sub: pieces.length === 4 ? pieces[2] : null }
  }

  function updateProjectIdInUrl() {
    const { project } = records
    if (!project?.id) return
    const id = isOthers(project) ? keyOf(project) : project.id
    // A new document gets its id while the user may be typing in a dialog.
    if (String(id) !== getActiveProjectId()) updateUrl(`${baseUrl}/${id}`, { keepsDialogs: true })
  }

  const singular = () => getUrlDetails().root.replace(/s$/, '')
  const jumpTo = (sub?: string) => navigateTo([`/${singular()}`, sub, getActiveProjectId()].filter(Boolean).join('/'))

  const root = singular()
  const isProject = root === 'project'
  const belongsToProject = () => !!records.project?.parentProjectId || (!records.project && !!getActiveParentProjectId())
  const entries: { name?: string, label: TextKey, isVisible: () => boolean }[] = [
    { name: 'props', label: isProject ? 'MENU.PROJECT' : 'MENU.PROPS', isVisible: () => isProject || (root === 'estimate' && belongsToProject()) },
    { name: 'backlog', label: 'MENU.BACKLOG', isVisible: () => isProject },
    { name: 'manage', label: 'MENU.MANAGE', isVisible: () => isProject && isVisible(getUserProfile().invoices) },
    { label: titles[root] ?? 'MENU.ESTIMATE', isVisible: () => !isProject || isVisible(getUserProfile().reports) },
  ]
  /** The menu of the screens that belong to one document. */
  const menu = {
    items: entries.map(({ name, label, isVisible: isShown }) => ({
      name,
      label,
      isActive: () => getUrlDetails().sub === (name ?? null),
      isVisible: () => isShown() && hasScreen([`/${root}`, name, getActiveProjectId() ?? 1].filter(Boolean).join('/')),
      click: () => jumpTo(name),
    })),
  }

  return { baseUrl, getActiveProjectId, getActiveParentProjectId, getUrlDetails, updateProjectIdInUrl, jumpTo, menu }
}
export type DocumentPlace = ReturnType<typeof documentPlace>

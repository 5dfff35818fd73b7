import { ProjectType } from '../../model/documents/projectType'
import { showError } from '../core/dialogs/errors'
import { alert } from '../core/dialogs/messages'
import { changeQuery, navigateTo } from '../core/navigation/navigation'
import { question } from '../core/questions'
import { res, type TextKey } from '../core/texts/texts'
import type { DocumentView } from './projectBaseController'

/** Saves the parent project of a document and tells the user that it has moved. */
async function setParent({ project, base }: DocumentView, parent: { id?: number | null, name?: string | null }, done: TextKey) {
  const before = { parentProjectId: project!.parentProjectId, parentProjectName: project!.parentProjectName }
  Object.assign(project!, { parentProjectId: parent.id ?? null, parentProjectName: parent.name ?? null })
  try {
    await base.saveProject()
    changeQuery('parentprojectid', parent.id ?? null, false)
    base.updateEventLog()
    await alert({ caption: res(done), msg: res('QV.SUCCESSFUL') })
  } catch (failure) {
    Object.assign(project!, before)
    showError(failure)
  }
}

/** Lets the user choose a project and moves the document there. Resolves to false when the user cancels. */
export async function moveToProject(view: DocumentView) {
  const choice = await question('select-project', { typeIds: [ProjectType.Project], parentProject: view.project, showCreateProject: true })
  if (!choice) return false
  const { project, created } = choice
  if (created) navigateTo(`/project/props/${project.id}`)
  else await setParent(view, { id: Number(project.id) || null, name: project.name }, 'JOB.MOVETOPRJ')
  return true
}

export const moveOutFromProject = (view: DocumentView) => setParent(view, {}, 'JOB.MOVEOUTPRJ')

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

/** Lets the user choose a project and moves the document there. `open` opens a project that the user creates for it. */
export async function moveToProject(view: DocumentView, open: (address: string) => unknown = navigateTo) {
  const choice = await question('select-project', { typeIds: [ProjectType.Project], parentProject: view.project, showCreateProject: true })
  if (!choice) return
  const { project, created } = choice
  if (created) open(`/project/props/${project.id}`)
  else await setParent(view, { id: Number(project.id) || null, name: project.name }, 'JOB.MOVETOPRJ')
}

export const moveOutFromProject = (view: DocumentView) => setParent(view, {}, 'JOB.MOVEOUTPRJ')

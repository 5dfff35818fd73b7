import { reactive } from 'vue'
import type { Project } from '../../model/documents/project'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { on } from '../core/events'
import { addressParams } from '../core/navigation/addressParams'
import { updateTitle } from '../core/navigation/head'
import { navigateBack, show404 } from '../core/navigation/navigation'
import { useScreen } from '../core/navigation/screen'
import { newestOnly } from '../core/records/newestOnly'
import { projectService } from '../documents/projectService'
import { helpService, type Votes } from './helpService'

/** An answer. Its text is loaded later. */
interface Answer extends Votes { project?: Project }

/** Maximum number of answers that are loaded with their text: nobody reads more. The others only show their votes. */
const most = 25

/** Controller of a question of the forum, with its answers. */
export function helpController() {
  useScreen({ title: 'QUESTION.TITLE', back: () => navigateBack('help') })
  const id = addressParams().projectId!
  const view = reactive({ question: undefined as (Project & Votes) | undefined, answers: [] as Answer[], loadAnswers })
  const ask = newestOnly()

  async function load() {
    try {
      const question = await underWait(() => projectService.getProject(id))
      updateTitle(question.name, question.description)
      view.question = { ...question, shareId: question.shareId!, votes: view.question?.votes ?? 0 }
      await loadAnswers()
    } catch (failure) {
      const { status } = failure as { status?: number }
      if (!view.question && (status === 404 || status === 403)) return show404()
      showError(failure, { retry: load })
    }
  }

  async function loadAnswers() {
    const isNewest = ask()
    const question = view.question!
    try {
      const { answers = [] } = await underWait(() => helpService.loadAnswers(question.shareId))
      if (!isNewest()) return
      question.votes = answers.find(({ shareId }) => shareId === question.shareId)?.votes ?? 0
      const known = new Map(view.answers.map(({ shareId, project }) => [shareId, project]))
      view.answers = answers.filter(({ shareId }) => shareId !== question.shareId)
        .map((answer) => ({ ...answer, project: known.get(answer.shareId) }))
      await loadTexts()
    } catch (failure) {
      if (isNewest()) showError(failure, { retry: loadAnswers })
    }
  }

  /** Loads the texts of the answers. Each is shown as soon as it has arrived. */
  async function loadTexts() {
    let isFirst = true
    await Promise.all(view.answers.slice(0, most).map(async (answer) => {
      answer.project = await projectService.getProject(answer.shareId)
      if (isFirst) updateTitle(view.question!.name, answer.project.description)
      isFirst = false
    }))
  }

  load()
  on('refresh', load)
  return view
}

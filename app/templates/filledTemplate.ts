import { reactive, toRaw } from 'vue'
import type { Project } from '../../model/documents/project'
import { getElementById, getElementName, getFormElementFromId, isSection, newDesign } from '../../model/forms/elementTree'
import { ElementType } from '../../model/forms/elementType'
import type { FormElement } from '../../model/forms/formElement'
import { deepClone } from '../../model/objects'
import { on } from '../core/events'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { res } from '../core/texts/texts'
import { addToProject } from './addToProject'
import { formService } from './formService'
import { sendRequest } from './sendRequest'
import { silentRebuild } from './silentRebuild'

interface Request {
  /** Business that receives the request for proposals; without one, it goes to businesses nearby. */
  businessId?: number | string | null
  /** Returns the document whose content is sent along. */
  home?: () => Project | null | undefined
  sent: () => void
}

/**
 * State of a template that is being filled in. Each answer starts a calculation, whose failure is stored in `error`. A button of the
 * template can send a request for proposals.
 */
export function filledTemplate({ businessId, home, sent }: Request) {
  const view = reactive({
    project: undefined as Project | undefined, error: '',
    /** The user has typed or chosen something that isn't stored in a document yet. */
    isTyped: false,
  })
  /** The element of a document as it was loaded, before the user changes its answers. */
  let seen: FormElement | undefined

  async function recalculate() {
    const { project } = view
    if (!project?.id) return
    try {
      await silentRebuild(project.id, project)
      view.error = ''
    } catch (failure) {
      view.error = getMessageFromRes(failure)
    }
  }

  function answered() {
    view.isTyped = true
    return recalculate()
  }

  /** Loads a template of the catalogue; the id "element" gives an empty section. */
  async function fetchTemplate(id: number | string) {
    const template = await formService.getTemplate(id)
    if (template.design && template.design.__type !== ElementType.Project) template.design = newDesign(template.design)
    // A new section has no name until the user enters one.
    if (isSection(template.design)) template.design!.children![0].name = null
    view.project = template
    recalculate()
  }

  /** Takes a form or section of a document to edit it. It is a copy: the document keeps its answers until the new ones are stored. */
  function takeElement({ design }: Project, elementId: number | string) {
    const known = getElementById(design, elementId)
    const element = deepClone(known?.__type === ElementType.Section ? known : getFormElementFromId(design, elementId))
    seen = deepClone(element)
    if (element) view.project = { id: -1, design: element }
    recalculate()
  }

  on('preferred-store-changed', (store) => {
    if (view.project) view.project.preferredStoreId = Number(store) || null
    recalculate()
  })

  on('send-bid-request', async ({ project }) => {
    // The event can come from another template, such as one on the screen behind a dialog.
    if (!view.project || toRaw(project) !== toRaw(view.project)) return
    if (await sendRequest({ businessId, project: view.project, projectToAdd: home?.() })) sent()
  })

  function title() {
    const { project } = view
    return isSection(project?.design) ? res('FORM.SECTION') : getElementName(project?.design) || project?.name || res('FORM.TITLE')
  }

  /** Adds the template to a document, or stores the answers of the element that was taken from it. */
  async function addTo(document: Project, elementId?: number | string | null) {
    const merged = await addToProject(document, view.project!, elementId, seen)
    if (merged) view.isTyped = false
    return merged
  }

  return { view, answered, fetchTemplate, takeElement, title, addTo }
}

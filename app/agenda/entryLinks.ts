import { reactive, watch } from 'vue'
import { isEditable, isVisible } from '../../model/accessRights'
import type { Client } from '../../model/client'
import { ProductType } from '../../model/documents/customItem'
import type { Project } from '../../model/documents/project'
import type { CalendarEntry } from '../calendar/calendarView'
import { timesheetService } from '../calendar/timesheetService'
import { selectProperty } from '../client/clientDialogs'
import { clientService } from '../client/clientService'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { navigateTo } from '../core/navigation/navigation'
import { question } from '../core/questions'
import { createOnce } from '../core/records/createOnce'
import { newestOnly } from '../core/records/newestOnly'
import { res } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import '../documents/documentParties'
import '../documents/lines/documentLines'
import { projectService } from '../documents/projectService'
import { handleCustomItemError } from '../products/customItemActions'
import { productService } from '../products/productService'
import type { EntryView } from './entryController'
import { lastReminders } from './reminders'

interface Shown {
  project?: Pick<Project, 'id' | 'name'>
  client?: Client
  property?: Client
  service?: { id?: number | null, label?: string | null }
}
const fields = { project: 'projectId', client: 'clientId', property: 'propertyId', service: 'productMappingId' } as const

/** The job, client, property and service of an entry, with the dialogs to choose them. */
export function entryLinks({ entry, isAgenda, isReadOnly, options, keep }: EntryView) {
  const profile = getUserProfile()
  const { readOnlyProject, readOnlyClient } = options
  // A colleague's private service can't be loaded, but the entry contains its name.
  const { productMappingId, productMappingName } = entry
  const shown = reactive<Shown>({ service: productMappingName ? { id: productMappingId, label: productMappingName } : undefined })
  const canSee = {
    project: (isVisible(profile.jobs) || isVisible(profile.projects)) && (!readOnlyProject || (!!entry.projectId && !entry.bindToProject)),
    client: isVisible(profile.clients) && !readOnlyClient,
    service: !isAgenda && isVisible(profile.items),
  }

  /** Loads a linked record when its id changes. If that fails, it isn't shown, but only a deleted one (404) is taken out of the entry. */
  function follow<Name extends keyof Shown>(name: Name, isVisible: boolean, load: (id: number) => Promise<Shown[Name]>) {
    const newest = newestOnly()
    watch(() => entry[fields[name]], async (id) => {
      const isNewest = newest()
      if (!id || !isVisible) return void (shown[name] = undefined)
      if (shown[name]?.id === id) return
      const found = await load(id).catch(({ status }) => {
        if (status === 404 && isNewest()) entry[fields[name]] = null
        return undefined
      })
      if (isNewest()) shown[name] = found
    }, { immediate: true })
  }
  follow('project', canSee.project, (id) => projectService.getProjectItem(id))
  // Without `clientName`, the user may not see the client. Don't load it: the refusal would show an error each time the popup opens.
  const hidden = entry.id && entry.clientName === undefined ? [entry.clientId, entry.propertyId] : []
  const getClient = async (id: number) => (hidden.includes(id) ? undefined : clientService.getClient(id))
  follow('client', isVisible(profile.clients), getClient)
  follow('property', isVisible(profile.clients), getClient)
  follow('service', canSee.service, async (id) => {
    const { label, customItemPrice } = await productService.getCustomItem(id)
    // New hours start with the service used last, so they need its price as well.
    if (!entry.id && entry.productMappingId === id) entry.serviceRate ??= customItemPrice
    return { id, label }
  })

  watch(() => entry.clientId, (id) => {
    if (isAgenda && id && !entry.reminders) entry.reminders = lastReminders()
  })

  if (!isAgenda) {
    watch(() => entry.impersonateUserId, (member) => {
      // Visitors have no id.
      if (!member) return
      timesheetService.getDefaultRate(member).then((rate) => { if (member === entry.impersonateUserId) entry.rate ??= rate }, showError)
    }, { immediate: !entry.id })
  }

  const set = (change: Partial<CalendarEntry>) => Object.assign(entry, change)
  /** Returns a handler that opens a dialog or, for the schedule of a job, that job. */
  const orJob = (choose: () => unknown) => () => (entry.bindToProject ? navigateTo(`job/${entry.projectId}`) : choose())

  async function selectProject() {
    const choice = await question('select-project', {
      project: shown.project, showClear: true, showCreateJob: isAgenda && isEditable(profile.jobs),
      agendaId: async () => Number((await keep())?.id) || undefined,
    })
    if (!choice) return
    const { id = null, clientId = null, propertyId = null, name } = choice.project
    if (choice.created) return navigateTo(`job/${id}`)
    shown.project = choice.project
    set({ projectId: Number(id) || null, clientId, propertyId, ...isAgenda && name && { title: name } })
  }

  async function selectClient() {
    const choice = await question('select-client', {
      client: shown.client, property: shown.property, defaultTab: 'new-client', includePropertySelection: true,
    })
    if (!choice) return
    const { client, property } = choice
    Object.assign(shown, { client, property })
    set({ clientId: client.id ?? null, propertyId: property?.id ?? null })
  }

  async function chooseProperty() {
    const property = await selectProperty({ parentClientId: entry.clientId!, property: shown.property, readOnly: false })
    if (!property) return
    shown.property = property
    set({ propertyId: property.id ?? null })
  }

  const once = createOnce()
  async function selectService() {
    const choice = await question('select-product', {
      title: res('TS.SERVICE'), selector: 'type(1)', options: { hideTotal: true, hideQuantity: true, hidePrice: true, showClear: true },
    })
    if (!choice) return
    const { customName: label, customPrice: serviceRate = null } = choice
    let id = choice.productMappingId ?? choice.customProductMappingId ?? null
    if (label && !id) {
      const item = { label, typeId: ProductType.Service }
      const made = await underWait(() => once((requestKey) => productService.createCustomItem(item, { requestKey }), item))
        .catch(handleCustomItemError)
      if (!made) return
      id = made.customItemId ?? null
    }
    shown.service = { id, label }
    set({ productMappingId: id, serviceRate })
  }

  return reactive({
    shown, canSee, hasProperties: canSee.client && !!profile.allowClientProperties,
    selectProject: orJob(selectProject), selectClient: orJob(selectClient), selectProperty: orJob(chooseProperty), selectService,
    canSelectProject: !!entry.bindToProject || (!isReadOnly && !readOnlyProject),
  })
}

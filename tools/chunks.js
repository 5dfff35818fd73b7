// Which modules share a file: whoever opens a screen loads what it draws, in few files. `npm run bench` tells the sizes.
import { readdirSync } from 'node:fs'
import { normalizePath } from 'vite'

const app = normalizePath(`${import.meta.dirname}/../app`)

/** Some files, what they import, and what that imports in turn. */
function modulesOf(...files) {
  const all = new Set()
  return (id, build) => {
    const add = (module) => {
      if (all.has(module)) return
      all.add(module)
      build.getModuleInfo(module)?.importedIds.forEach(add)
    }
    if (!all.size) for (const file of files) add(`${app}/${file}`)
    return all.has(id)
  }
}

/** The frame around every screen, and the first screen inside it: two files in place of fifty. */
const isOfFrame = modulesOf('main.ts')
// The start itself stays out: the page of all controls shares the file, and would mount the application, too.
const isInFrame = (id, build) => isOfFrame(id, build) && id !== `${app}/main.ts`
const isInFirstScreen = modulesOf('home/HomeScreen.vue', 'header/HeaderPanel.vue', 'header/HeaderContent.vue', 'menu/ChatButton.vue')
/** What the first screen shows next, and the dialogs that it keeps ready. */
const isBesideFirst = modulesOf('business/ShowroomLink.vue', 'home/SearchPanel.vue', 'reports/YearPanel.vue', 'auth/signIn.ts')

/** Rooms that open without what only documents need. */
const isInDays = modulesOf('agenda/AgendaScreen.vue', 'timesheet/TimesheetScreen.vue')
const isInReports = modulesOf('reports/ReportsScreen.vue')
const isInList = modulesOf('client/ClientsScreen.vue', 'invoicing/EstimatesScreen.vue', 'settings/SettingsScreen.vue')
const isInLightRoom = (...module) => [isBesideFirst, isInDays, isInReports, isInList].some((test) => test(...module))

/** What clients open from a mail, and nothing else. */
const documentScreens = ['invoicing/EstimateScreen.vue', 'invoicing/InvoiceScreen.vue']
const isInSent = modulesOf(...documentScreens)
const isInPayment = modulesOf('payments/ClientPayment.vue')
export const sentScreens = [...documentScreens, 'payments/ClientPayment.vue']
/** What the business sees besides. */
const isInEditor = modulesOf('invoicing/ownerParts.ts', 'documents/DocumentHistory.vue')
const isInPictures = modulesOf('documents/DocumentPictures.vue', 'images/ScrubPicture.vue')

const otherScreens = readdirSync(app, { recursive: true }).map(normalizePath).filter((file) => /(?<!Estimate|Invoice)Screen\.vue$/.test(file))
const isDocument = /(Job|MaterialList|Lead|BidResponse|Request|Form|Payments|PaymentReceived|Project\w+)Screen\.vue$/
const isInOtherScreen = modulesOf(...otherScreens)
const isInOtherRoom = modulesOf(...otherScreens.filter((file) => !isDocument.test(file)))

/** The file of what documents need, by its part of them and by who else needs it. */
function documentFile(...module) {
  const isEdited = isInEditor(...module) || isInDays(...module) && isInReports(...module)
  const isPaid = isInPayment(...module)
  const isSent = isInSent(...module) || isPaid && (isEdited || isInOtherRoom(...module))
  if (isPaid && !isSent) return 'payment'
  const part = isSent ? 'sent' : isEdited ? 'editor' : isInPictures(...module) && 'pictures'
  if (!part) return null
  // The business has seen its first screen, a client hasn't.
  if (isInFirstScreen(...module)) return isSent ? 'frame' : null
  if (isBesideFirst(...module)) return isSent ? 'sent-beside' : null
  return part + (isInLightRoom(...module) ? '-light' : isInOtherRoom(...module) ? '-parts' : isInOtherScreen(...module) ? '-documents' : '')
}

const sharedFile = (...module) => (isBesideFirst(...module) ? 'beside-first' : isInDays(...module) ? 'days' : isInLightRoom(...module) ? 'light-rooms' : 'shared')

export const groups = [
  { debugName: 'frame', name: (...module) => (isInFrame(...module) || documentFile(...module) === 'frame' ? 'frame' : null), priority: 3 },
  { debugName: 'documents', includeDependenciesRecursively: false, name: documentFile, priority: 2.5 },
  { debugName: 'first-screen', name: (...module) => (isInFirstScreen(...module) ? 'first-screen' : null), priority: 2 },
  // What many screens need comes in few files: else the large ones ask for seventy, and the frame names them all.
  { debugName: 'shared', test: /\/(app|model)\//, minShareCount: 12, name: sharedFile, priority: 1 },
]

/** The chunks that hold some modules, with all that they need. */
export function chunksWith(bundle, modules) {
  const holds = ({ moduleIds }) => modules.some((module) => moduleIds?.includes(`${app}/${module}`))
  const chunks = new Set(Object.values(bundle).filter(holds))
  for (const { imports } of chunks) for (const name of imports) if (bundle[name]) chunks.add(bundle[name])
  return [...chunks]
}

/** Names in the page's head what an estimate or invoice needs besides the page's own files: for its client, and for the business. */
export const documentFiles = {
  name: 'document-files',
  transformIndexHtml: {
    order: 'post',
    handler(page, { bundle }) {
      if (!bundle) return page
      const own = chunksWith(bundle, ['main.ts'])
      const besides = (...modules) => chunksWith(bundle, modules).filter((chunk) => !own.includes(chunk))
        .flatMap(({ fileName, viteMetadata }) => [fileName, ...viteMetadata.importedCss]).map((file) => file.replace('assets/', '')).join(' ')
      return page.replace("'CLIENT'", `'${besides(...sentScreens)}'`).replace("'OWNER'", `'${besides(...documentScreens, 'invoicing/ownerParts.ts')}'`)
    },
  },
}

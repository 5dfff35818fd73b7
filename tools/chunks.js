// Decides which modules share a file, so that a screen loads only what it draws, in few files. `npm run bench` shows the sizes.
import { readdirSync } from 'node:fs'
import { normalizePath } from 'vite'

const app = normalizePath(`${import.meta.dirname}/../app`)

/** Returns a test for whether a module is among these files, or imported by them, directly or indirectly. */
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

/** The frame around every screen, and the first screen: two files instead of fifty. */
const isOfFrame = modulesOf('main.ts')
// main.ts stays out: controls.html loads the same file, and would start the application, too.
const isInFrame = (id, build) => isOfFrame(id, build) && id !== `${app}/main.ts`
const isInFirstScreen = modulesOf('home/HomeScreen.vue', 'header/HeaderPanel.vue', 'header/HeaderContent.vue', 'menu/ChatButton.vue')
/** Modules that the first screen shows next, and dialogs that it preloads. */
const isBesideFirst = modulesOf('business/ShowroomLink.vue', 'home/SearchPanel.vue', 'reports/YearPanel.vue', 'auth/signIn.ts')

/** Screens that share only a few modules with documents. */
const isInDays = modulesOf('agenda/AgendaScreen.vue', 'timesheet/TimesheetScreen.vue')
const isInReports = modulesOf('reports/ReportsScreen.vue')
const isInList = modulesOf('client/ClientsScreen.vue', 'invoicing/EstimatesScreen.vue', 'settings/SettingsScreen.vue')
const isInLightRoom = (...module) => [isBesideFirst, isInDays, isInReports, isInList].some((test) => test(...module))

/** Screens that clients open from a mail. */
const documentScreens = ['invoicing/EstimateScreen.vue', 'invoicing/InvoiceScreen.vue']
const isInSent = modulesOf(...documentScreens)
const isInPayment = modulesOf('payments/ClientPayment.vue')
export const sentScreens = [...documentScreens, 'payments/ClientPayment.vue']
/** The parts of these screens that only the business sees. */
const isInEditor = modulesOf('invoicing/ownerParts.ts', 'documents/DocumentHistory.vue')
const isInPictures = modulesOf('documents/DocumentPictures.vue', 'images/ScrubPicture.vue')

const otherScreens = readdirSync(app, { recursive: true }).map(normalizePath).filter((file) => /(?<!Estimate|Invoice)Screen\.vue$/.test(file))
const isDocument = /(Job|MaterialList|Lead|BidResponse|Request|Form|Payments|PaymentReceived|Project\w+)Screen\.vue$/
const isInOtherScreen = modulesOf(...otherScreens)
const isInOtherRoom = modulesOf(...otherScreens.filter((file) => !isDocument.test(file)))

/** Returns the file for a module that documents need, depending on their part that needs it and on other screens that use it. */
function documentFile(...module) {
  const isEdited = isInEditor(...module) || isInDays(...module) && isInReports(...module)
  const isPaid = isInPayment(...module)
  const isSent = isInSent(...module) || isPaid && (isEdited || isInOtherRoom(...module))
  if (isPaid && !isSent) return 'payment'
  const part = isSent ? 'sent' : isEdited ? 'editor' : isInPictures(...module) && 'pictures'
  if (!part) return null
  // Members of the business have loaded the first screen already, clients haven't.
  if (isInFirstScreen(...module)) return isSent ? 'frame' : null
  if (isBesideFirst(...module)) return isSent ? 'sent-beside' : null
  return part + (isInLightRoom(...module) ? '-light' : isInOtherRoom(...module) ? '-parts' : isInOtherScreen(...module) ? '-documents' : '')
}

const sharedFile = (...module) => (isBesideFirst(...module) ? 'beside-first' : isInDays(...module) ? 'days' : isInLightRoom(...module) ? 'light-rooms' : 'shared')

export const groups = [
  { debugName: 'frame', name: (...module) => (isInFrame(...module) || documentFile(...module) === 'frame' ? 'frame' : null), priority: 3 },
  { debugName: 'documents', includeDependenciesRecursively: false, name: documentFile, priority: 2.5 },
  { debugName: 'first-screen', name: (...module) => (isInFirstScreen(...module) ? 'first-screen' : null), priority: 2 },
  // Puts modules that many screens share into few files: otherwise large screens would load seventy, all listed in the frame.
  { debugName: 'shared', test: /\/(app|model)\//, minShareCount: 12, name: sharedFile, priority: 1 },
]

/** Returns the chunks that contain these modules, with all chunks that they import. */
export function chunksWith(bundle, modules) {
  const holds = ({ moduleIds }) => modules.some((module) => moduleIds?.includes(`${app}/${module}`))
  const chunks = new Set(Object.values(bundle).filter(holds))
  for (const { imports } of chunks) for (const name of imports) if (bundle[name]) chunks.add(bundle[name])
  return [...chunks]
}

/** Writes into the page's head which further files an estimate or invoice needs, for clients and for the business, to load them early. */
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

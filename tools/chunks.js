// Which modules share a file: whoever opens a screen loads what it draws, in few files. `npm run bench` tells the sizes.
import { readdirSync } from 'node:fs'
import { normalizePath } from 'vite'

const app = normalizePath(`${import.meta.dirname}/../app`)

/** What some files import, and what that imports in turn. */
function importsOf(...files) {
  const all = new Set()
  return (id, build) => {
    const add = (module) => {
      if (all.has(module)) return
      all.add(module)
      build.getModuleInfo(module)?.importedIds.forEach(add)
    }
    if (!all.size) for (const file of files) build.getModuleInfo(`${app}/${file}`)?.importedIds.forEach(add)
    return all.has(id)
  }
}

/** The frame around every screen, and the first screen inside it: two files in place of fifty. */
const isInFrame = importsOf('main.ts')
const isInFirstScreen = importsOf('home/HomeScreen.vue', 'header/HeaderContent.vue')
/** What the first screen shows next, and the dialogs that it keeps ready. */
const isBesideFirst = importsOf('business/ShowroomLink.vue', 'home/SearchPanel.vue', 'reports/YearPanel.vue', 'auth/signIn.ts')

/** Rooms that open without what only documents need. */
const isInDays = importsOf('agenda/AgendaScreen.vue', 'timesheet/TimesheetScreen.vue')
const isInReports = importsOf('reports/ReportsScreen.vue')
const isInList = importsOf('client/ClientsScreen.vue', 'invoicing/EstimatesScreen.vue', 'settings/SettingsScreen.vue')
const isInLightRoom = (...module) => [isBesideFirst, isInDays, isInReports, isInList].some((test) => test(...module))

/** What clients open from a mail, and nothing else. */
const isInSent = importsOf('invoicing/EstimateScreen.vue', 'invoicing/InvoiceScreen.vue')
const isInPayment = importsOf('payments/ClientPayment.vue')
/** What the business sees besides. */
const isInEditor = importsOf('invoicing/ownerParts.ts', 'documents/DocumentHistory.vue')
const isInPictures = importsOf('documents/DocumentPictures.vue', 'images/ScrubPicture.vue')

const otherScreens = readdirSync(app, { recursive: true }).map(normalizePath).filter((file) => /(?<!Estimate|Invoice)Screen\.vue$/.test(file))
const isDocument = /(Job|MaterialList|Lead|BidResponse|Request|Form|Payments|PaymentReceived|Project\w+)Screen\.vue$/
const isInOtherScreen = importsOf(...otherScreens)
const isInOtherRoom = importsOf(...otherScreens.filter((file) => !isDocument.test(file)))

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

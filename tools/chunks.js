// Decides which modules share a file, so that a screen loads only what it draws, in few files. `npm run bench` shows the sizes.
import { readdirSync } from 'node:fs'
import { normalizePath } from 'vite'

const app = normalizePath(`${import.meta.dirname}/../app`)

const documentScreens = ['invoicing/EstimateScreen.vue', 'invoicing/InvoiceScreen.vue']
/** The screens that clients open from a mail. */
export const sentScreens = [...documentScreens, 'payments/ClientPayment.vue']

const otherScreens = readdirSync(app, { recursive: true }).map(normalizePath).filter((file) => /(?<!Estimate|Invoice)Screen\.vue$/.test(file))
const showsDocument = /(Job|MaterialList|Lead|BidResponse|Request|Form|Payments|PaymentReceived|Project\w+)Screen\.vue$/

/** The parts of the application. Each needs the modules that its files import, also over several steps. */
const parts = {
  frame: ['main.ts'],
  firstScreen: ['home/HomeScreen.vue', 'header/HeaderPanel.vue', 'header/HeaderContent.vue', 'menu/ChatButton.vue'],
  // What the first screen shows next, and the dialogs that it keeps ready.
  besideFirst: ['business/ShowroomLink.vue', 'home/SearchPanel.vue', 'reports/YearPanel.vue', 'auth/signIn.ts'],
  days: ['agenda/AgendaScreen.vue', 'timesheet/TimesheetScreen.vue'],
  reports: ['reports/ReportsScreen.vue'],
  lists: ['client/ClientsScreen.vue', 'invoicing/EstimatesScreen.vue', 'settings/SettingsScreen.vue'],
  sent: documentScreens,
  payment: ['payments/ClientPayment.vue'],
  // What only the business sees of its estimates and invoices.
  editor: ['invoicing/ownerParts.ts', 'documents/DocumentHistory.vue'],
  pictures: ['documents/DocumentPictures.vue', 'images/ScrubPicture.vue'],
  otherFeatures: otherScreens.filter((file) => !showsDocument.test(file)),
  otherScreens,
}

/**
 * The files of the build: each module goes into the first one whose condition is true. `by` tells which parts need the module.
 * isShared: only modules that many screens need; the others stay with their screens.
 * isSplit: one file for each group of other screens that need the modules, so that these screens load little that they don't use.
 */
const files = [
  // Every page begins with it. Clients open a document without having seen the first screen, so what both need is here, too.
  { name: 'frame', holds: (by) => by.frame || (by.sent && by.firstScreen) },
  // Only clients who pay online load it.
  { name: 'payment', holds: (by) => by.payment && !by.sent },
  // With the frame, the dashboard comes in two files in place of fifty.
  { name: 'first-screen', holds: (by) => by.firstScreen },
  // Members have loaded these two by the time they open a document.
  { name: 'sent-beside', holds: (by) => by.besideFirst && by.sent },
  { name: 'beside-first', holds: (by) => by.besideFirst, isShared: true },
  // Estimates and invoices: first what clients load on slow phones, then what only the business needs.
  { name: 'sent', holds: (by) => by.sent, isSplit: true },
  { name: 'editor', holds: (by) => by.editor, isSplit: true },
  { name: 'pictures', holds: (by) => by.pictures, isSplit: true },
  // Calendar, hours, reports and lists open without what only documents need.
  { name: 'days', holds: (by) => by.days, isShared: true },
  { name: 'light-features', holds: (by) => by.lightFeatures, isShared: true },
  { name: 'shared', holds: () => true, isShared: true },
]

const modules = {}
/** Returns which parts need a module: { frame: true, firstScreen: false, ... } */
function needOf(id, build) {
  const add = (all, module) => {
    if (all.has(module)) return all
    all.add(module)
    build.getModuleInfo(module)?.importedIds.forEach((imported) => add(all, imported))
    return all
  }
  const by = {}
  for (const [part, entries] of Object.entries(parts)) {
    modules[part] ??= entries.reduce((all, file) => add(all, `${app}/${file}`), new Set())
    by[part] = modules[part].has(id)
  }
  // The page of all controls shares the frame, but must not start the application.
  by.frame &&= id !== `${app}/main.ts`
  by.lightFeatures = by.days || by.reports || by.lists
  // Modules that two distant parts need are mostly needed by documents, too, so they are put into the files of the documents.
  by.editor ||= by.days && by.reports
  by.sent ||= by.payment && (by.editor || by.otherFeatures)
  return by
}

const othersOf = (by) => (by.lightFeatures ? '-light' : by.otherFeatures ? '-parts' : by.otherScreens ? '-documents' : '')

/** The files as the bundler wants them. */
export const groups = files.map((file, i) => ({
  debugName: file.name, priority: files.length - i,
  name(id, build) {
    const by = needOf(id, build)
    return files.find(({ holds }) => holds(by)) === file ? file.name + (file.isSplit ? othersOf(by) : '') : null
  },
  ...file.isShared ? { test: /\/(app|model)\//, minShareCount: 12 } : { includeDependenciesRecursively: false },
}))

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

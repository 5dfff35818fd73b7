import { nativeBridge } from './core/device/nativeBridge'
import { isForClients } from './core/pageStart'
import { shell } from './core/navigation/shell'

/** Public pages that have an app bar, but no menu. */
const presentations = /^\/(bestapp|showroom-preview)\//

/** Sets which parts of the frame (app bar, menu ...) are shown around a page, depending on its address. */
export function setPageKind(address: string) {
  const preview = isForClients(address) && !presentations.test(address)
  const special = preview || presentations.test(address)
  // The server's PDF printer opens pages in a window with this name.
  const printed = window.name === 'pdf'
  const silent = new URLSearchParams(address.split('?')[1]).get('silent')
  Object.assign(shell, {
    preview,
    printed,
    fullScreen: preview || printed,
    hideLeftMenu: special || printed,
    hideFocusDropDown: special && !preview,
    includeBackButton: special && nativeBridge.isApp(),
    iframe: address.startsWith('/form-emb'),
    silent: (special || printed) && !!silent && silent !== 'false',
  })
}

const records = [
  'client/', 'estimate-preview/', 'estimate/', 'invoice-preview/', 'invoice/', 'job-preview/', 'job/', 'project-preview/',
  'project/props/', 'project/backlog/', 'project/manage/', 'project/', 'invoice/payments/',
]

/** Returns the name of a page for the statistics. With a language prefix, all records of a kind share a name: /en/client/7 is "client/". */
export function pageName(address: string) {
  const path = address.split('?')[0]
  if (!/^\/(en|fr)\//.test(path)) return path
  const rest = path.slice(4)
  return (records.find((prefix) => rest.startsWith(prefix)) ?? rest) || '/'
}

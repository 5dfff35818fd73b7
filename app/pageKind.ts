import { nativeBridge } from './core/device/nativeBridge'
import { shell } from './core/navigation/shell'

const previews = /^\/(invoice-preview\/|estimate-preview\/|job-preview\/|payment-received(?!-msg)|form-emb|feed|schedule\/|unsubscribe\/)/
const presentations = /^\/(bestapp\/|showroom-preview)/

/** What the frame shows around a page, told by its address alone. */
export function setPageKind(address: string) {
  const preview = previews.test(address)
  const special = preview || presentations.test(address)
  // The server prints pages in a window of this name: all of their pictures are waited for.
  const printed = window.name === 'pdf'
  const silent = new URLSearchParams(address.split('?')[1]).get('silent')
  Object.assign(shell, {
    preview,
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

/** The name under which a page is counted: behind a language prefix, records count together. */
export function pageName(address: string) {
  const path = address.split('?')[0]
  if (!/^\/(en|fr)\//.test(path)) return path
  const rest = path.slice(4)
  return (records.find((prefix) => rest.startsWith(prefix)) ?? rest) || '/'
}

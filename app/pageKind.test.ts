// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { shell } from './core/navigation/shell'
import { pageName, setPageKind } from './pageKind'

test.each([
  ['/estimates', {}],
  ['/payment-received/5', { preview: true, fullScreen: true, hideLeftMenu: true }],
  ['/payment-received-msg/5', {}],
  ['/form-emb/7?silent=true', { preview: true, fullScreen: true, hideLeftMenu: true, iframe: true, silent: true }],
  ['/bestapp/roofers', { hideLeftMenu: true, hideFocusDropDown: true }],
])('the address %s determines which parts of the frame are shown', (address, flags) => {
  setPageKind(address)
  const none = { preview: false, fullScreen: false, hideLeftMenu: false, hideFocusDropDown: false, iframe: false, silent: false }
  expect(shell).toMatchObject({ ...none, ...flags })
})

test.each([
  ['/en/estimate/12?x=1', 'estimate/'],
  ['/fr/', '/'],
  ['/fr/clients', 'clients'],
  ['/estimate/12', '/estimate/12'],
])('in the statistics, %s is named %s', (address, name) => {
  expect(pageName(address)).toBe(name)
})

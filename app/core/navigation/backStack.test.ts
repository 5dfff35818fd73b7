/*
 * Checks which listener a step back reaches and how long it stays in the stack.
 */
import { expect, test } from 'vitest'
import { BackNavigationStack } from './backStack'

test('a step back calls the newest listener that can go back', () => {
  const stack = new BackNavigationStack()
  const steps: string[] = []
  const add = (name: string, options = {}) => stack.addListener({ goBack: () => steps.push(name), ...options })
  add('screen')
  add('dialog', { doNotAutoRemoveListener: true })
  add('busy editor', { canGoBack: () => false })

  // The busy editor is newest but refuses, so the dialog is called, twice because it stays.
  stack.goBack()
  stack.goBack()
  expect(steps).toEqual(['dialog', 'dialog'])

  const menu = { goBack: () => steps.push('menu') }
  stack.addListener(menu)
  stack.addListener(menu)
  // Removes one of the two entries; the next step uses up the other.
  stack.removeListener(menu)
  stack.goBack()
  stack.goBack()
  expect(steps.slice(2)).toEqual(['menu', 'dialog'])
})

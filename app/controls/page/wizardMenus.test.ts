// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, h, type Component } from 'vue'
import { router } from '../../core/navigation/router'
import { useLanguage } from '../../core/texts/texts'
import { isWaiting } from '../../core/dialogs/waits'
import FooterWizardMenu from './FooterWizardMenu.vue'
import type { WizardItem } from './wizardItem'
import WizardMenu from './WizardMenu.vue'

vi.mock('../../home/HomeScreen.vue', () => ({ default: {} }))
const labels = ['MENU.PROJECT', 'MENU.JOBS', 'MENU.REPORTS', 'MENU.HELP'] as const
const chosen = vi.fn()

/** The second step is disabled, the last one hidden. */
const steps = (active: number) => labels.map((label, index): WizardItem => ({
  label,
  isActive: () => index === active,
  isVisible: () => index !== 3,
  isDisabled: () => index === 1,
  click: () => chosen(label),
}))

/**
 * The view is attached to the page because detached elements can't take the focus. Views of
 * earlier tests stay there, so only the new place is searched.
 */
function buttons(view: Component, props: object) {
  const place = document.body.appendChild(document.createElement('div'))
  createApp(() => h(view, props)).mount(place)
  return [...place.querySelectorAll('button')]
}

beforeEach(async () => {
  chosen.mockClear()
  // Answers with each key as its own text, so that button labels can be compared with keys.
  vi.stubGlobal('fetch', async () => Response.json(Object.fromEntries([...labels, 'QV.PREVA', 'QV.NEXTA'].map((key) => [key, key]))))
  await useLanguage('en')
})

test('a step opens after the changes are saved, but not if saving has failed', async () => {
  const answers = [false, true]
  // Resolves in a timeout, so that isWaiting() can be seen as true in between. The first click
  // gets false, the second true.
  const beforeChanging = () => new Promise<boolean>((resolve) => setTimeout(() => resolve(answers.shift()!)))
  const [, , reports] = buttons(WizardMenu, { items: steps(0), beforeChanging })
  for (const calls of [0, 1]) {
    reports.click()
    expect(isWaiting()).toBe(true)
    await vi.waitFor(() => expect(isWaiting()).toBe(false))
    expect(chosen).toHaveBeenCalledTimes(calls)
  }
})

test('arrow keys move the focus between the enabled steps without opening them', () => {
  const [project, , reports] = buttons(WizardMenu, { items: steps(0) })
  project.focus()
  // Jobs is disabled and help is hidden, so the first ArrowRight goes from project to reports. The
  // second wraps around to project, and ArrowLeft wraps back to reports.
  const reached = ['ArrowRight', 'ArrowRight', 'ArrowLeft'].map((key) => {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    return document.activeElement
  })
  expect(reached).toEqual([reports, project, reports])
  expect(chosen).not.toHaveBeenCalled()
})

// From step 0 the next one is 2, because 1 is disabled. After step 2 there is only the hidden one,
// so the bar leads just back, to step 0.
test.each([
  [0, '', ['QV.NEXTA'], 'MENU.REPORTS'],
  [2, '', ['QV.PREVA'], 'MENU.PROJECT'],
  [2, '?parentprojectid=4', ['QV.PREVA', 'MENU.PROJECT'], 'MENU.PROJECT'],
])('at step %d of /%s, the bottom bar shows %j', async (active, query, texts, first) => {
  // Comes before mounting, because the buttons are read right afterwards without waiting for an
  // update.
  await router.push(`/${query}`)
  const shown = buttons(FooterWizardMenu, { items: steps(active) })
  expect(shown.map((button) => button.textContent)).toEqual(texts)
  shown[0].click()
  expect(chosen).toHaveBeenCalledWith(first)
})

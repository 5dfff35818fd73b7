import { beforeEach, expect, test, vi } from 'vitest'
import type { HomeContent } from '../../model/home'
import { http } from '../core/http/http'
import { freshPage, freshUser } from '../core/pageState'
import { home, loadHome } from './homeContent'
import { homeContentService } from './homeContentService'

vi.spyOn(http, 'get').mockResolvedValue('the id of a guest')
const first = vi.spyOn(homeContentService, 'getContentHtml')
const further = vi.spyOn(homeContentService, 'getDashboard')

const content = (types: string[], more: HomeContent = {}) => ({ dashboard: { rows: types.map((type) => ({ type })) }, ...more })
const shown = () => home.rows.map(({ type }) => type).join(' ')

beforeEach(() => {
  freshPage()
  further.mockReset()
})

test('more rows are loaded until a response has none', async () => {
  first.mockResolvedValue(content(['focus', 'forms'], { partial: true }))
  further.mockResolvedValue(content([], { partial: true })).mockResolvedValueOnce(content(['carousel'], { partial: true }))
  await loadHome()
  expect(shown()).toBe('focus forms carousel')
  expect(further.mock.calls).toEqual([[2], [3]])
})

test('older responses and responses for another user are ignored', async () => {
  const answers: ((content: HomeContent) => void)[] = []
  first.mockImplementation(() => new Promise((resolve) => { answers.push(resolve) }))
  const loads = [loadHome(), loadHome()]
  await vi.waitFor(() => expect(answers.length).toBe(2))
  answers[1](content(['forms']))
  answers[0](content(['carousel']))
  await Promise.all(loads)
  expect(shown()).toBe('forms')

  const last = loadHome()
  await vi.waitFor(() => expect(answers.length).toBe(3))
  freshUser()
  answers[2](content(['carousel'], { html: 'For somebody else' }))
  await last
  expect([shown(), home.html, home.isKnown]).toEqual(['focus quick-actions', undefined, false])
})

test('without a response, the screen keeps its content', async () => {
  first.mockRejectedValue({ status: -1 })
  await loadHome()
  expect([shown(), home.isKnown]).toEqual(['focus quick-actions', true])
})

import { defaultRows } from '../model/home'
import type { House } from './core/house'
import { check } from './core/refusal'
import { page } from './core/resource'

/** The panels of the home screen. The application hides those whose event nobody answers. */
export function home({ route }: House) {
  route('GET homecontent', 'public', () => ({ dashboard: { rows: defaultRows }, partial: false }))
  route('GET dashboard', 'public', ({ query }) => ({ dashboard: { rows: defaultRows.slice(check(page, query).skip) }, partial: false }))
}

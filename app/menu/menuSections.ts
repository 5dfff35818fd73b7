import { isVisible } from '../../model/accessRights'
import type { Right } from '../../model/user'
import type { IconName } from '../core/Icon.vue'
import { activePage } from '../core/navigation/navigation'
import { getUserProfile } from '../core/user/profile'
import { hasScreen } from '../core/navigation/router'
import type { TextKey } from '../core/texts/texts'

type InMenu<Key> = Key extends `MENU.${infer Name}` ? Lowercase<Name> : never
export interface MenuEntry {
  /** Names the entry, its text MENU.NAME and its icon. */
  name: InMenu<TextKey> & IconName
  /** The addresses for which the entry is highlighted. It opens the first one. */
  urls: string[]
  /** The entry is hidden from users without this right. */
  right?: Right
  /** Users without `right` still see the entry in the menu (not in the phone bar) if they have all of these rights. */
  orRights?: Right[]
}

/** The section determines the colour. All sections except `home` are also in the phone bar. */
export type SectionName = 'home' | 'client' | 'today' | 'report'
interface MenuSection { section: SectionName, entries: MenuEntry[] }

const sections: MenuSection[] = [
  { section: 'home', entries: [
    { name: 'home', urls: ['/'] },
    { name: 'showroom', urls: ['/showroom'], right: 'dashboard' },
  ] },
  { section: 'client', entries: [
    { name: 'clients', urls: ['/clients', '/client'], right: 'clients' },
    { name: 'estimates', urls: ['/estimates', '/estimate'], right: 'estimates' },
    { name: 'invoices', urls: ['/invoices', '/invoice'], right: 'invoices' },
    { name: 'products', urls: ['/products', '/product'], right: 'items' },
  ] },
  { section: 'today', entries: [
    { name: 'focus', urls: ['/focus'], right: 'dashboard' },
    { name: 'agenda', urls: ['/agenda'], right: 'agenda' },
    { name: 'jobs', urls: ['/jobs', '/job'], right: 'jobs' },
    { name: 'projects', urls: ['/projects', '/project'], right: 'projects' },
  ] },
  { section: 'report', entries: [
    { name: 'timesheet', urls: ['/timesheet'], right: 'timesheet' },
    { name: 'mileages', urls: ['/mileages', '/mileage'], right: 'mileages' },
    { name: 'transactions', urls: ['/transactions', '/expense', '/transaction'], right: 'expenses', orRights: ['invoices', 'incomes'] },
    { name: 'reports', urls: ['/reports', '/report'], right: 'reports' },
  ] },
  { section: 'home', entries: [
    { name: 'find', urls: ['/find'] },
    { name: 'forms', urls: ['/templates', '/template', '/template-edit'], right: 'forms' },
    { name: 'leads', urls: ['/leads', '/lead-preview'], right: 'rfps' },
    { name: 'requests', urls: ['/requests', '/request'], right: 'requests' },
  ] },
  { section: 'home', entries: [
    { name: 'settings', urls: ['/settings'] },
    { name: 'help', urls: ['/help'] },
  ] },
]

const may = (right: Right) => isVisible(getUserProfile()[right])
const mayUse = ({ right }: MenuEntry) => !right || may(right)

/** Returns the sections with the entries that have a screen and for which `passes` returns true. Empty sections are left out. */
const drawn = (all: MenuSection[], passes: (entry: MenuEntry) => boolean) => all
  .map(({ section, entries }) => ({ section, entries: entries.filter((entry) => hasScreen(entry.urls[0]) && passes(entry)) }))
  .filter(({ entries }) => entries.length)

export const menuSections = () => drawn(sections, (entry) => mayUse(entry) || !!entry.orRights?.every(may))

/** Returns the sections of the phone bar. Up to four entries are put into one section. */
export function phoneSections(): { section: SectionName | 'all', entries: MenuEntry[] }[] {
  const visible = drawn(sections.filter(({ section }) => section !== 'home'), mayUse)
  const entries = visible.flatMap((section) => section.entries)
  return entries.length > 4 || !entries.length ? visible : [{ section: 'all', entries }]
}

/** Returns the current page if it has the phone bar: a list or the home page. Pages of records have a bar of their own. */
export function phonePage() {
  for (const { section, entries } of sections) {
    const entry = entries.find(({ urls: [own] }) => activePage([own]))
    if (entry) return section !== 'home' || entry.name === 'home' ? { section, name: entry.name } : undefined
  }
}

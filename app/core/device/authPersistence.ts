import { shallowReactive, toRaw } from 'vue'
import { broadcast } from '../events'
import { nativeBridge } from './nativeBridge'
import type { Language } from '../texts/texts'

declare module '../events' {
  interface Events {
    /** The sign-in could not be stored: a reload will sign the user out. */
    'storage-full': void
  }
}

/** Cache of the stored values. Other values are read from the phone app's storage, then from the browser's. */
const memory = shallowReactive(new Map<string, unknown>())

/** Undefined if the browser's settings forbid storage, which is common for pages embedded in another website. */
export const storage = (() => {
  try {
    return localStorage
  } catch {
    return undefined
  }
})()

function readBrowser(key: string): unknown {
  const text = storage?.getItem(`ls.${key}`) ?? null
  if (text === null || text === 'null') return null
  if (/^\d+$/.test(text)) return text
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

const identity = ['Guest-Auth', 'RefreshToken', 'Token', 'UserId', 'UserName']

/** Keys that can be deleted when the storage is full: lists can be loaded again, unsent texts can't. */
export const deletable = /^ls\.LocalCache-\d*-(?!unsent-)/

function writeBrowser(key: string, value: unknown) {
  const write = () => {
    try {
      storage?.setItem(`ls.${key}`, JSON.stringify(value))
      return true
    } catch {
      return false // The storage is full.
    }
  }
  if (write() || deletable.test(`ls.${key}`)) return
  for (const name of Object.keys(storage!)) if (deletable.test(name)) storage!.removeItem(name)
  if (!write() && identity.includes(key) && !nativeBridge.isApp()) broadcast('storage-full')
}

/** Reads a value without the cache, for keys that the phone app's native part or another tab may have written. */
function readFresh(key: string): unknown {
  if (!storage && !nativeBridge.isApp()) return toRaw(memory).get(key) ?? null
  const stored = readBrowser(key)
  if (!nativeBridge.isApp()) return stored
  const native = nativeBridge.getPersistence(key)
  if (native !== null && native !== undefined && native !== '') return native
  if (stored) nativeBridge.setPersistence(key, stored)
  return stored
}

/** Reads a value. After a reload, numbers are returned as text: convert ids and numbers where they are used. */
function getValue(key: string): any { // eslint-disable-line @typescript-eslint/no-explicit-any
  if (memory.has(key)) return memory.get(key)
  const value = readFresh(key)
  toRaw(memory).set(key, value) // a read must not redraw
  return value
}

/** Stores a value. All falsy values are stored as '', so a flag is 1 or ''. */
function setValue(key: string, value: unknown) {
  const stored = value || ''
  if (nativeBridge.isApp()) nativeBridge.setPersistence(key, stored)
  writeBrowser(key, stored)
  memory.set(key, stored)
}

const profileKey = (business?: number) => (business ? `UserProfile-${business}` : 'UserProfile')

const marked = () => (readFresh('OfUser') || []) as string[]

/** Stores a value that belongs to the user: forgetUserValues deletes it when the user signs out or changes. */
function setUserValue(key: string, value: unknown) {
  const keys = marked()
  if (!keys.includes(key)) setValue('OfUser', [...keys, key])
  setValue(key, value)
}

/** Reads a text that belongs to the user, but stays on the device under the user's id, also after signing out. */
function getOwnValue(key: string) {
  const own = ownKey(key)
  // The value was stored without an id, before the sign-in or by an older version: it is moved.
  if (own !== key && getValue(own) === null && getValue(key)) {
    setValue(own, getValue(key))
    setValue(key, null)
  }
  return getValue(own)
}
const setOwnValue = (key: string, value: unknown) => (getValue('UserId') ? setValue : setUserValue)(ownKey(key), value)
const ownKey = (key: string) => (getValue('UserId') ? `${key}-${getValue('UserId')}` : key)

const plainKeys = [
  'AnalyticsEnabled', 'Country', 'Currency', 'DatePickerType', 'Email', 'FullUserName', 'GuestModifiedData',
  'LocationTab', 'Provider', 'RatingSent', 'RefreshToken', 'ShowroomId', 'TestGroup', 'TimePickerType', 'Token', 'UnitSystem', 'UserId',
  'UserName',
] as const
const userKeys = ['CalcHistory', 'ExpenseLastProjectId'] as const
type PlainKey = typeof plainKeys[number] | typeof userKeys[number]
type Plain = { [Key in PlainKey as `get${Key}`]: () => string | null } & { [Key in PlainKey as `set${Key}`]: (value: unknown) => void }

const accessors = (keys: readonly PlainKey[], set: typeof setValue) => Object.fromEntries(keys.flatMap((key) => [
  [`get${key}`, () => getValue(key)],
  [`set${key}`, (value: unknown) => set(key, value)],
]))
const plain = { ...accessors(plainKeys, setValue), ...accessors(userKeys, setUserValue) } as Plain

const nowInSeconds = () => Math.round(Date.now() / 1000).toFixed(0)
const toDate = (seconds: unknown) => new Date(Number(seconds) * 1000)

export const authPersistence = {
  ...plain,
  getValue,
  setValue,
  setUserValue,
  forgetUserValues() {
    for (const key of [...marked(), 'OfUser']) setValue(key, null)
  },
  /** Gives the unsent texts of a guest to the user who has just signed in. */
  takeUnsentAlong(userId: string) {
    for (const key of marked().filter((name) => name.startsWith('LocalCache--unsent-'))) {
      setValue(key.replace('--', `-${userId}-`), getValue(key))
      setValue(key, null)
    }
  },

  getGuestAuth: (fresh?: boolean) => ((fresh ? null : getValue('Guest-Auth')) || readFresh('Guest-Auth')) as string | null,
  setGuestAuth: (id: string | null) => setValue('Guest-Auth', id),

  /** Returns the chosen language, else the browser's language if there are texts for it, else English. */
  getLang: () => (getValue('Lang') || /^(fr|es)\b/.exec(globalThis.navigator?.language)?.[0] || 'en') as Language,
  getLangNoDefault: () => getValue('Lang') as Language | null,
  setLang: (language: Language) => setValue('Lang', language),
  /** Returns the language in the address, if any: ?lang=fr or /fr/estimates */
  getLangParam() {
    const asked = new URLSearchParams(location.search).get('lang')
    if (asked === 'fr' || asked === 'en' || asked === 'es') return asked
    return (/^\/(fr|en)(\/|$)/.exec(location.pathname)?.[1] ?? null) as 'fr' | 'en' | null
  },

  /** Returns the profile that was stored last, or the one for a business. */
  getUserProfile(business?: number) {
    const text = getValue(profileKey(business))
    try {
      return text ? JSON.parse(text) : null
    } catch {
      return null
    }
  },
  setUserProfile: (profile: object | null, business?: number) => setUserValue(profileKey(business), profile && JSON.stringify(profile)),

  incStartCounter() {
    setValue('StartCounter', (parseInt(getValue('StartCounter')) || 0) + 1)
    if (!getValue('FirstStartDate')) setValue('FirstStartDate', nowInSeconds())
  },
  getStartCounter: () => Number(getValue('StartCounter') || 0),
  getFirstStartDate: () => (getValue('FirstStartDate') ? toDate(getValue('FirstStartDate')) : new Date()),
  setRatingShownDate: () => setValue('RatingShownDate', nowInSeconds()),
  getRatingShownDate: () => (getValue('RatingShownDate') ? toDate(getValue('RatingShownDate')) : null),

  setGodMode: (on: boolean) => setValue('GodMode', on && 1),
  getGodMode() {
    getValue('GodMode') // makes the result reactive: the app bar redraws when this page changes it
    return readFresh('GodMode')
  },
  getNotificationToken: () => readFresh('NotificationToken') as string | null,
  getQuickBooksCode: () => readFresh('QuickBooks-code'),
  getQuickBooksState: () => readFresh('QuickBooks-state'),
  getQuickBooksRealmId: () => readFresh('QuickBooks-realmId'),

  getDisableContacts: () => Number(getValue('DisableContacts')) === 1,
  setDisableContacts: (off: boolean) => setValue('DisableContacts', off && 1),
  getEmailBody: (type: string | number) => getValue(`EmailBody-${type}`),
  clearEmailBody: (type: string | number) => setValue(`EmailBody-${type}`, null),
  getEmailBodyV2: (type: string | number) => getOwnValue(`EmailBody-v2-${type}`),
  setEmailBodyV2: (type: string | number, text: string) => setOwnValue(`EmailBody-v2-${type}`, text),
  /** The title that the user has chosen for estimates. */
  getEstimateCustomType: () => getOwnValue('EstimateCustomType') as string | null,
  setEstimateCustomType: (title: string) => setOwnValue('EstimateCustomType', title),
  setTab: (list: string, tab: unknown) => setValue(`${list}Tab`, tab),
  getCalcUnitSelector: (name: string) => getValue(`CalcUnitSelector.${name}`),
  setCalcUnitSelector: (name: string, unit: unknown) => setValue(`CalcUnitSelector.${name}`, unit),
  getTimePickerInc: () => Number(getValue('TimePickerInc') || 15),
  setTimePickerInc: (minutes: number) => setValue('TimePickerInc', minutes),

  /** Reads the tokens from the storage again, if the user is still the same: another tab may have renewed them. */
  rereadTokens() {
    if (readFresh('UserName') !== getValue('UserName')) return
    memory.delete('Token')
    memory.delete('RefreshToken')
  },
  /** Clears the cache, for example after a sign-in in another tab, so that all values are read from the storage again. */
  forgetMemory: () => memory.clear(),
}

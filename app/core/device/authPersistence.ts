import { shallowReactive, toRaw } from 'vue'
import { broadcast } from '../events'
import { browserLanguage } from '../pageStart'
import { nativeBridge } from './nativeBridge'
import type { UserProfile } from '../../../model/user'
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
const storage = (() => {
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

/**
 * Returns the key of a value that belongs to the user: getValue(perUser('CalcHistory')). Other users of this device don't find it. Guests
 * have an empty id. Values with a plain key belong to the device.
 */
export const perUser = (key: string) => `LocalCache-${getValue('UserId') || ''}-${key}`

/**
 * Users' values that are deleted when somebody signs out or the storage is full: all but the texts that the users have written. Older
 * versions have stored rights and reminders without the user's id.
 */
const deletable = /^(LocalCache-\d*-(?!unsent-|EmailBody-|EstimateCustomType)|UserProfile|LastReminder-)/
/** Without storage, all values are in memory. */
const allKeys = () => (storage ? Object.keys(storage).map((name) => name.replace('ls.', '')) : [...toRaw(memory).keys()])
const storedKeys = (kind: RegExp) => allKeys().filter((key) => kind.test(key))

function writeBrowser(key: string, value: unknown) {
  const write = () => {
    try {
      storage?.setItem(`ls.${key}`, JSON.stringify(value))
      return true
    } catch {
      return false // The storage is full.
    }
  }
  if (write() || deletable.test(key)) return
  for (const old of storedKeys(deletable)) storage!.removeItem(`ls.${old}`)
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

function parsed<T>(text: string | null): T | null {
  try {
    return JSON.parse(text || 'null')
  } catch {
    return null
  }
}
/** Reads a record or list that setJson has stored. */
const getJson = <T>(key: string) => parsed<T>(getValue(key))
const setJson = (key: string, value: unknown) => setValue(key, value && JSON.stringify(value))

/** Reads a value of the user that older versions have stored without the user's id, or with the id at the end. */
function getOwnValue(key: string): string | null {
  const own = perUser(key)
  const older = getValue(own) === null && [`${key}-${getValue('UserId')}`, key].find(getValue)
  if (older) {
    setValue(own, getValue(older))
    setValue(older, null)
  }
  return getValue(own)
}

const plainKeys = [
  'AnalyticsEnabled', 'Country', 'Currency', 'DatePickerType', 'Email', 'FullUserName', 'GuestModifiedData',
  'LocationTab', 'Provider', 'RatingSent', 'RefreshToken', 'ShowroomId', 'TestGroup', 'TimePickerType', 'Token', 'UnitSystem', 'UserId',
  'UserName',
] as const
type PlainKey = typeof plainKeys[number]
type Plain = { [Key in PlainKey as `get${Key}`]: () => string | null } & { [Key in PlainKey as `set${Key}`]: (value: unknown) => void }
const plain = Object.fromEntries(plainKeys.flatMap((key) => [
  [`get${key}`, () => getValue(key)],
  [`set${key}`, (value: unknown) => setValue(key, value)],
])) as Plain

const profileKey = (business?: number) => (business ? `UserProfile-${business}` : 'UserProfile')

export const authPersistence = {
  ...plain,
  getValue,
  readFresh,
  setValue,
  getJson,
  setJson,
  getOwnValue,

  /** Deletes the values of the user, except the texts that they have written. */
  forgetUserValues() {
    for (const key of storedKeys(deletable)) setValue(key, null)
  },
  /** Gives the values of a guest to the user who has just signed in. */
  takeAlong(userId: string) {
    for (const key of storedKeys(/^LocalCache--/)) {
      if (getValue(key)) setValue(key.replace('--', `-${userId}-`), getValue(key))
      setValue(key, null)
    }
  },

  getGuestAuth: (fresh?: boolean) => ((fresh ? null : getValue('Guest-Auth')) || readFresh('Guest-Auth')) as string | null,
  setGuestAuth: (id: string | null) => setValue('Guest-Auth', id),

  getLang: () => (getValue('Lang') || browserLanguage()) as Language,
  getLangNoDefault: () => getValue('Lang') as Language | null,
  setLang: (language: Language) => setValue('Lang', language),

  /** Returns the profile that was stored last, or the one for a business. */
  getUserProfile: (business?: number) => parsed<UserProfile>(getOwnValue(profileKey(business))),
  setUserProfile: (profile: UserProfile | null, business?: number) => setJson(perUser(profileKey(business)), profile),

  incStartCounter() {
    setValue('StartCounter', (parseInt(getValue('StartCounter')) || 0) + 1)
    if (!getValue('FirstStartDate')) setValue('FirstStartDate', (Date.now() / 1000).toFixed(0))
  },
  getStartCounter: () => Number(getValue('StartCounter') || 0),
  getFirstStartDate: () => new Date(getValue('FirstStartDate') * 1000 || Date.now()),

  setGodMode: (on: boolean) => setValue('GodMode', on && 1),
  getGodMode() {
    getValue('GodMode') // makes the result reactive: the app bar redraws when this page changes it
    return readFresh('GodMode')
  },

  getEmailBodyV2: (type: string | number) => getOwnValue(`EmailBody-v2-${type}`),
  setEmailBodyV2: (type: string | number, text: string) => setValue(perUser(`EmailBody-v2-${type}`), text),
  /** The title that the user has chosen for estimates. */
  getEstimateCustomType: () => getOwnValue('EstimateCustomType'),
  setEstimateCustomType: (title: string) => setValue(perUser('EstimateCustomType'), title),
  getTimePickerInc: () => Number(getValue('TimePickerInc') || 15),
  setTimePickerInc: (minutes: number) => setValue('TimePickerInc', minutes),

  /** Removes a value from the cache, so that it is read from the storage again: another tab has changed it. */
  reread: (key: string) => { memory.delete(key) },
  /** Reads the tokens from the storage again, if the user is still the same: another tab may have renewed them. */
  rereadTokens() {
    if (readFresh('UserName') !== getValue('UserName')) return
    memory.delete('Token')
    memory.delete('RefreshToken')
  },
  /** Clears the cache, for example after a sign-in in another tab, so that all values are read from the storage again. */
  forgetMemory: () => memory.clear(),
}

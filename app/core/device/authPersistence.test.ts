// @vitest-environment jsdom
import { computed } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { on } from '../events'
import { authPersistence, perUser } from './authPersistence'

/** Simulates a reload of the page. */
const reload = authPersistence.forgetMemory

// Both the storage and the cache must be emptied, because a value left in either would be found by
// the next test. A leftover window.qv would make isApp() true.
beforeEach(() => {
  localStorage.clear()
  reload()
  delete window.qv
})

// The cache returns 5 as it was set, but the storage holds the text 5, which readBrowser returns
// without parsing. 0 and false become '' before they reach the cache, so a reload changes nothing
// for them.
test.each<[string, unknown, atOnce: unknown, afterReload: unknown]>([
  ['a text', 'Zoé "Z"\n', 'Zoé "Z"\n', 'Zoé "Z"\n'],
  ['a number', 5, 5, '5'],
  ['zero', 0, '', ''],
  ['false', false, '', ''],
  ['a record', { id: 1 }, { id: 1 }, { id: 1 }],
])('%s is kept', (_, value, atOnce, afterReload) => {
  authPersistence.setValue('Key', value)
  expect(authPersistence.getValue('Key')).toEqual(atOnce)
  reload()
  expect(authPersistence.getValue('Key')).toEqual(afterReload)
})

test('values from another tab are only seen by uncached reads; values stored by this page are reactive', () => {
  const shown = computed(() => authPersistence.getUserName())
  // This first read puts null for UserName in the cache, which is why the name written directly to
  // localStorage below stays unseen.
  expect([shown.value, authPersistence.getGodMode()]).toEqual([null, null])
  localStorage.setItem('ls.UserName', '"Ann"')
  localStorage.setItem('ls.GodMode', '1')
  expect([authPersistence.getUserName(), authPersistence.getGodMode()]).toEqual([null, '1'])
  // readFresh alone would give this computed nothing to track. It is redrawn because getGodMode
  // also reads the cached key, which setGodMode changes from null to ''.
  const isGod = computed(() => !!authPersistence.getGodMode())
  expect(isGod.value).toBe(true)
  authPersistence.setUserName('Zoé')
  authPersistence.setGodMode(false)
  expect([shown.value, isGod.value]).toEqual(['Zoé', false])
})

// jsdom's storage holds 5,000,000 characters, so filling it with 4,990,000 leaves too little room
// for a token of 50,000.
test('if the storage is full, cached lists are deleted; if a token still does not fit, an event is sent', () => {
  const said = vi.fn()
  const off = on('storage-full', said)
  const fill = (key: string) => localStorage.setItem(key, 'x'.repeat(4_990_000))
  const token = 't'.repeat(50_000)
  authPersistence.setJson(perUser('unsent-note'), 'Bring the ladder')
  // The two dashes enclose the empty id of a guest, so this key matches the deletable pattern. The
  // unsent note has the same prefix but is exempt from it.
  fill('ls.LocalCache--list')
  authPersistence.setToken(token)
  expect([JSON.parse(localStorage['ls.Token']), said.mock.calls.length]).toEqual([token, 0])
  expect(localStorage['ls.LocalCache--unsent-note']).toContain('ladder')
  localStorage.clear()
  // This key is not deletable, so the second attempt to write fails too. ClientTab then stays
  // silent, while Token is one of the identity keys that broadcast the event.
  fill('of another site')
  authPersistence.setValue('ClientTab', token)
  expect(said).not.toHaveBeenCalled()
  authPersistence.setToken(token)
  off()
  expect(said).toHaveBeenCalledOnce()
})

test('in the phone app, native values take precedence, and values known only to the browser are copied there', () => {
  const native: Record<string, unknown> = { Email: 'a@b.ca' }
  localStorage.setItem('ls.Email', '"old@b.ca"')
  localStorage.setItem('ls.Token', '"t1"')
  window.qv = {
    isApp: () => true,
    getPersistence: (key) => native[key as string],
    setPersistence: (key, value) => { native[key as string] = value },
  }
  // Email exists in both places and the native one wins. Token is missing in the native part, so
  // reading it copies t1 there. UserId is in neither, and null is not copied.
  expect([authPersistence.getEmail(), authPersistence.getToken(), authPersistence.getUserId()]).toEqual(['a@b.ca', 't1', null])
  expect(native).toEqual({ Email: 'a@b.ca', Token: 't1' })
})

test('the number of starts and the date of the first one survive reloads', () => {
  for (let day = 1; day <= 3; day++) {
    vi.setSystemTime(new Date(2026, 2, day))
    authPersistence.incStartCounter()
    // Without the reload, the counter would stay a number in the cache. Here it comes back as
    // text, and adding 1 to '1' without parseInt would give '11'.
    reload()
  }
  expect(authPersistence.getStartCounter()).toBe(3)
  expect(authPersistence.getFirstStartDate()).toEqual(new Date(2026, 2, 1))
  vi.useRealTimers()
})

test('each user has separate lists on the device, which are deleted at the end of the session', () => {
  // perUser puts the current UserId into the key, so it must be called again after each change of
  // user.
  const list = () => authPersistence.getJson(perUser('init-load-client'))
  const store = (id: number) => authPersistence.setJson(perUser('init-load-client'), [{ id }])
  store(1)
  expect(localStorage.getItem('ls.LocalCache--init-load-client')).toBeTruthy()
  authPersistence.setUserId('5')
  expect(list()).toBeNull()
  store(5)
  authPersistence.setUserId(null)
  expect(list()).toEqual([{ id: 1 }])
  // This runs as a guest but also deletes the list of user 5, since the pattern accepts any
  // numeric id or none.
  authPersistence.forgetUserValues()
  expect(list()).toBeNull()
  authPersistence.setUserId('5')
  expect(list()).toBeNull()
})

// The first read moves the text to the key of user 5 and empties the old one, so user 6 finds
// nothing under either old form.
test.each(['EmailBody-v2-estimate', 'EmailBody-v2-estimate-5'])('a mail text that an older version stored as %s belongs to the user who finds it', (key) => {
  authPersistence.setUserId('5')
  authPersistence.setValue(key, 'Dear neighbour')
  expect(authPersistence.getEmailBodyV2('estimate')).toBe('Dear neighbour')
  authPersistence.setUserId('6')
  expect(authPersistence.getEmailBodyV2('estimate')).toBeNull()
})

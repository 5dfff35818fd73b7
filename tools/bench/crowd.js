// Measures how long a business waits while many guests and new accounts send expensive requests, all at the same time.
import { Agent, request } from 'node:http'
import { setTimeout as pause } from 'node:timers/promises'
import { rounded } from './times.js'

const password = 'Ladder-and-brush-7'
const line = (_, index) => ({ typeId: 1, customName: `Board ${index}`, inputQuantity: 2, customQuantity: 2, customPrice: 0.37 + index % 100 })
const lines = (count) => Array.from({ length: count }, line)
const questions = Array.from({ length: 45_000 }, (_, index) => ({ __type: 101, name: `Question ${index}`, visible: true }))
// Serialised only once, so that it doesn't disturb the measuring in this process.
const tooLong = [{ typeId: 0, items: lines(40_000) }, { typeId: 20, design: { __type: 100, name: 'Deck', children: questions } }].map((project) =>
  Buffer.from(JSON.stringify(project)))
const [link, mail] = [1, 7]

/**
 * Prepares the business first, then the crowd, whose requests repeat until both measurements have
 * ended. Returns the longest wait for the list of clients in milliseconds and for the PDF in
 * seconds.
 */
export async function timeInCrowd(url) {
  const agent = new Agent({ keepAlive: true })
  // Where the computer has several local addresses, the crowd uses another one than the business: the server limits requests by address.
  const elsewhere = process.platform === 'linux' ? '127.0.0.2' : undefined

  /** Returns a function that sends requests from a local address and resolves with the complete answer. */
  const asker = (localAddress, identity = {}) => (method, path, body) => new Promise((answered, failed) => {
    // A buffer goes out as it is, so the large projects aren't serialised again for each request.
    // Without a body there is neither content nor its headers.
    const content = body instanceof Buffer ? body : body && Buffer.from(JSON.stringify(body))
    const headers = { ...identity, ...content && { 'Content-Type': 'application/json', 'Content-Length': content.length } }
    const { port } = new URL(url)
    // An answer with an error status resolves like any other, while an error of the request itself
    // rejects.
    request({ host: '127.0.0.1', port, path: `/vostrand/${path}`, method, agent, localAddress, headers }, async (answer) => {
      const text = Buffer.concat(await answer.toArray()).toString()
      answered(/json/.test(answer.headers['content-type']) ? JSON.parse(text) : text)
    }).on('error', failed).end(content)
  })
  const guest = async () => asker(elsewhere, { 'Guest-Auth': await asker(elsewhere)('GET', 'api/guest') })
  const register = (ask, email) => ask('POST', 'api/Account/Register', { Email: email, Password: password, ConfirmPassword: password })
  async function account(email, from) {
    const ask = asker(from)
    await register(ask, email)
    const { access_token } = await ask('POST', 'Token', { grant_type: 'password', username: email, password })
    return asker(from, { Authorization: `Bearer ${access_token}` })
  }

  const business = await account('business@example.com')
  for (let number = 1; number <= 100; number++) await business('POST', 'api/client', { name: `Client ${number}` })
  const { id } = await business('POST', 'api/project', { typeId: 0, items: lines(20) })
  const print = () => business('GET', `api/export/preview/estimate.pdf?projectId=${id}`)
  // The first PDF starts the browser.
  await print()

  /** Returns the requests that each guest repeats, all of them in parallel. */
  async function wishesOf(ask, number) {
    const long = await ask('POST', 'api/project', { typeId: 0, items: lines(5000) })
    const short = await ask('POST', 'api/project', { typeId: 0, items: lines(20) })
    const { shareId } = await ask('POST', 'api/share', { id: short.id, action: link })
    const [first] = long.items
    // With ten guests and two accounts, these nine requests make 108 loops. The random price and
    // the random address make each change and each registration differ from the one before.
    return [
      () => ask('PUT', `api/shoppingitem?projectId=${long.id}&id=${first.id}`, { ...first, customPrice: Math.random() }),
      () => ask('GET', `api/shoppingitem?projectId=${long.id}`),
      ...tooLong.map((project) => () => ask('POST', 'api/project', project)),
      () => ask('POST', `api/projectmerge/${long.id}`, { id: long.id }),
      () => ask('GET', `api/export/preview/estimate.pdf?projectId=${shareId}`),
      () => ask('GET', `api/export/preview/estimate.pdf?projectId=${long.id}`),
      () => ask('POST', 'api/share', { id: short.id, action: mail, email: 'somebody@example.com', subject: 'Hello', body: 'Hello' }),
      () => register(asker(elsewhere), `${number}.${Math.random()}@example.com`),
    ]
  }
  const crowd = await Promise.all([
    ...Array.from({ length: 10 }, guest), ...Array.from({ length: 2 }, (_, number) => account(`fresh${number}@example.com`, elsewhere))])
  // Waits until each member has its projects, so that no loop starts while others are still
  // preparing. The index that map passes as number keeps the members' addresses apart.
  const wishes = (await Promise.all(crowd.map(wishesOf))).flat()
  let isOver = false
  const pressing = wishes.map(async (wish) => {
    // Each loop has one request open at a time, so the load stays level instead of growing when
    // the server slows down. After a failure it waits 100 ms rather than spinning on refused
    // connections.
    while (!isOver) await wish().catch(() => pause(100))
  })

  // The pause comes before the clock starts and doesn't count. The maximum is returned because a
  // median would hide a single long wait.
  async function slowest(work, count, between) {
    const times = []
    while (times.length < count) {
      await pause(between)
      const start = performance.now()
      await work()
      times.push(performance.now() - start)
    }
    return Math.max(...times)
  }
  // Both run side by side, and the crowd goes on until the later one has ended. The list alone
  // needs about 10 seconds for its 100 pauses of 100 ms.
  const [list, sheet] = await Promise.all([slowest(() => business('GET', 'api/clients'), 100, 100), slowest(print, 5, 500)])
  // Set before the connections are destroyed: a loop whose request fails through that would
  // otherwise send again after its pause.
  isOver = true
  agent.destroy()
  await Promise.all(pressing)
  return { list: Math.round(list), sheet: rounded(sheet / 1000) }
}

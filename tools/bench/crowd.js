// How long a business waits while a crowd of guests and fresh accounts asks for all that is expensive, everything at once.
import { Agent, request } from 'node:http'
import { setTimeout as pause } from 'node:timers/promises'
import { rounded } from './times.js'

const password = 'Ladder-and-brush-7'
const line = (_, index) => ({ typeId: 1, customName: `Board ${index}`, inputQuantity: 2, customQuantity: 2, customPrice: 0.37 + index % 100 })
const lines = (count) => Array.from({ length: count }, line)
const questions = Array.from({ length: 45_000 }, (_, index) => ({ __type: 101, name: `Question ${index}`, visible: true }))
// Written once: this process measures, too.
const tooLong = [{ typeId: 0, items: lines(40_000) }, { typeId: 20, design: { __type: 100, name: 'Deck', children: questions } }].map((project) =>
  Buffer.from(JSON.stringify(project)))
const [link, mail] = [1, 7]

export async function timeInCrowd(url) {
  const agent = new Agent({ keepAlive: true })
  // Where this computer has more than one address for itself, the crowd comes from another one than the business.
  const elsewhere = process.platform === 'linux' ? '127.0.0.2' : undefined

  /** Somebody at an address: `ask` answers what came back, read to its end. */
  const asker = (localAddress, identity = {}) => (method, path, body) => new Promise((answered, failed) => {
    const content = body instanceof Buffer ? body : body && Buffer.from(JSON.stringify(body))
    const headers = { ...identity, ...content && { 'Content-Type': 'application/json', 'Content-Length': content.length } }
    const { port } = new URL(url)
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
  // The first sheet starts the browser.
  await print()

  /** What each of the crowd does over and over, without waiting for one thing before the next. */
  async function wishesOf(ask, number) {
    const long = await ask('POST', 'api/project', { typeId: 0, items: lines(5000) })
    const short = await ask('POST', 'api/project', { typeId: 0, items: lines(20) })
    const { shareId } = await ask('POST', 'api/share', { id: short.id, action: link })
    const [first] = long.items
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
  const wishes = (await Promise.all(crowd.map(wishesOf))).flat()
  let isOver = false
  const pressing = wishes.map(async (wish) => {
    while (!isOver) await wish().catch(() => pause(100))
  })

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
  const [list, sheet] = await Promise.all([slowest(() => business('GET', 'api/clients'), 100, 100), slowest(print, 5, 500)])
  isOver = true
  agent.destroy()
  await Promise.all(pressing)
  return { list: Math.round(list), sheet: rounded(sheet / 1000) }
}

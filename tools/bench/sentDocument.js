// Measures how soon a client can read an estimate behind its link, on a slow phone with a slow connection.
import { median } from './times.js'

const line = { offline: false, latency: 150, downloadThroughput: 1_600_000 / 8, uploadThroughput: 750_000 / 8 }

/** Runs in the page: logs when the total has been painted. */
function watchForTotal() {
  const look = () => {
    if (!document.querySelector('.totals .sum')) return requestAnimationFrame(look)
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => console.log(`readable ${performance.now()}`)
    port2.postMessage('')
  }
  requestAnimationFrame(look)
}

async function visit(browser, address) {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })
  const page = await context.newPage()
  const session = await context.newCDPSession(page)
  await session.send('Network.enable')
  await session.send('Network.emulateNetworkConditions', line)
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  const scripts = []
  page.on('response', (answer) => { if (/\.js$/.test(answer.url())) scripts.push(answer.body().then(({ length }) => length)) })
  await page.addInitScript(watchForTotal)
  const readable = page.waitForEvent('console', (message) => message.text().startsWith('readable'))
  await page.goto(address, { waitUntil: 'commit' })
  const time = Number((await readable).text().split(' ')[1])
  await page.waitForLoadState('networkidle')
  const bytes = (await Promise.all(scripts)).reduce((sum, length) => sum + length, 0)
  await context.close()
  return { time, bytes }
}

/** Opens a guest's document by its link. Returns the median time of eight first visits, and the KB of script of one visit. */
export async function openSent(browser, url, { guest, short }) {
  const answer = await fetch(`${url}/vostrand/api/share`, {
    method: 'POST', headers: { 'Content-Type': 'application/json', 'guest-auth': guest }, body: JSON.stringify({ id: short, action: 1 }),
  })
  const { shareId } = await answer.json()
  const visits = []
  for (let round = 0; round < 8; round++) visits.push(await visit(browser, `${url}/estimate-preview/${shareId}`))
  return { ms: Math.round(median(visits.map(({ time }) => time))), script: Math.round(visits[0].bytes / 1024) }
}

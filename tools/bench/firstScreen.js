// Measures how soon the first screen can be read, compared with a nearly empty page of the same server.
import { median, openTab, rounded } from './times.js'

export const rounds = 9

/** Runs in the page: notes when bar and menu have been drawn with their texts. */
function watchForTexts() {
  const look = () => {
    if (!['.app-bar', '.left-menu'].every((place) => document.querySelector(place)?.textContent.trim())) return requestAnimationFrame(look)
    // This message arrives right after the frame has been painted, before other waiting tasks.
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      window.readableAt = performance.now()
      console.log('readable')
    }
    port2.postMessage('')
  }
  requestAnimationFrame(look)
}

async function visit(context, address, slower) {
  const page = await context.newPage()
  const session = await context.newCDPSession(page)
  const loads = []
  await session.send('Network.enable')
  session.on('Network.loadingFinished', ({ encodedDataLength }) => loads.push(encodedDataLength))
  if (slower > 1) await session.send('Emulation.setCPUThrottlingRate', { rate: slower })
  await page.addInitScript(watchForTexts)
  // The page reports by itself: polling would slow it down.
  const readable = page.waitForEvent('console', (message) => message.text() === 'readable')
  await page.goto(address, { waitUntil: 'commit' })
  await readable
  const [...until] = loads
  const time = await page.evaluate(() => window.readableAt)
  await page.close()
  return { time, requests: until.length, bytes: until.reduce((sum, bytes) => sum + bytes, 0) }
}

export async function compareVisits(browser, url, slower) {
  const visits = { 'nearly empty page': [], 'Bildora, first visit': [], 'Bildora, second visit': [] }
  const [empty, first, second] = Object.values(visits)
  for (let round = 0; round < rounds; round++) {
    const context = await browser.newContext({ viewport: { width: 1280, height: 800 } })
    empty.push(await visit(context, `${url}/bench-empty.html`, slower))
    first.push(await visit(context, url, slower))
    second.push(await visit(context, url, slower))
    await context.close()
  }
  const middle = (visits, figure) => median(visits.map((visit) => visit[figure]))
  return Object.fromEntries(Object.entries(visits).map(([name, visits]) => [name, {
    'ms until readable': Math.round(middle(visits, 'time')),
    'times the empty page': rounded(middle(visits, 'time') / middle(empty, 'time')),
    'requests until then': middle(visits, 'requests'),
    'KB until then': rounded(middle(visits, 'bytes') / 1024),
  }]))
}

/** Returns the KB that a screen loads after the first screen, without the answers of the API. */
export async function sizeOf(browser, url, path, guest) {
  const page = await openTab(browser, url, { guest })
  await page.waitForLoadState('networkidle')
  const session = await page.context().newCDPSession(page)
  const answers = new Set()
  let bytes = 0
  await session.send('Network.enable')
  session.on('Network.requestWillBeSent', ({ requestId, request }) => { if (request.url.includes('/api/')) answers.add(requestId) })
  session.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => { if (!answers.has(requestId)) bytes += encodedDataLength })
  await page.goto(`${url}${path}`, { waitUntil: 'networkidle' })
  await page.close()
  return Math.round(bytes / 1024)
}

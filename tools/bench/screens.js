// Measures screens with many records: how long they take to open, to show a typed key, to move a dragged card.
import { median, openTab } from './times.js'

/** Runs in the page: measures the time from the next click until there is an element for the selector `drawn`. */
function watchClick(drawn) {
  document.addEventListener('click', () => {
    const start = performance.now()
    const look = () => {
      if (!document.querySelector(drawn)) return requestAnimationFrame(look)
      window.waited = performance.now() - start
    }
    look()
  }, { capture: true, once: true })
}

async function timeClick(page, link, drawn) {
  await link.waitFor()
  await page.evaluate(watchClick, drawn)
  await link.click()
  return (await page.waitForFunction(() => window.waited, undefined, { polling: 100 })).jsonValue()
}

/** Removes stored lists, which the next visit would show at once. */
const forgetLists = () => Object.keys(localStorage).filter((key) => key.startsWith('ls.LocalCache')).forEach((key) => localStorage.removeItem(key))

/** Measures the time from the click in the menu to the first clients, for each guest. */
export async function openClients(browser, url, guests) {
  const pages = await Promise.all(guests.map((guest) => openTab(browser, url, { guest })))
  const times = guests.map(() => [])
  for (let round = 0; round < 5; round++) {
    for (const [i, page] of pages.entries()) {
      await page.evaluate(forgetLists)
      await page.goto(url, { waitUntil: 'networkidle' })
      times[i].push(await timeClick(page, page.getByRole('link', { name: 'Clients' }).first(), '.client-item'))
    }
  }
  await Promise.all(pages.map((page) => page.close()))
  return times.map(median)
}

/** Measures the time from the click in the list to the total, for a document with few lines and for one with many. */
export async function openEstimates(browser, url, { guest }) {
  const page = await openTab(browser, `${url}/estimates`, { guest })
  const times = [[], []]
  for (let round = 0; round < 5; round++) {
    for (const [i, name] of ['10 lines', '1000 lines'].entries()) {
      times[i].push(await timeClick(page, page.getByRole('link', { name }), '.totals .sum'))
      await page.goto(`${url}/estimates`, { waitUntil: 'networkidle' })
    }
  }
  await page.close()
  return times.map(median)
}

/** Measures how long screens of daily use take to open, on a computer that is four times slower. */
export async function openDaily(browser, url, { guest, jobs50, short }) {
  const places = {
    'an estimate': { from: '/estimates', link: `a[href*="/estimate/${short}"]`, drawn: '.totals .sum' },
    'a client': { from: '/clients', link: '.client-item', drawn: '.halves' },
    'the backlog of 50 jobs': { from: `/project/props/${jobs50}`, link: '.steps [role=tab]:has-text("Backlog")', drawn: '.order .card' },
  }
  const page = await openTab(browser, url, { guest, slower: 4 })
  const table = {}
  for (const [name, { from, link, drawn }] of Object.entries(places)) {
    const times = []
    for (let round = 0; round < 5; round++) {
      await page.goto(`${url}${from}`, { waitUntil: 'networkidle' })
      times.push(await timeClick(page, page.locator(link).first(), drawn))
    }
    table[name] = { ms: Math.round(median(times)) }
  }
  await page.close()
  return table
}

/** Runs in the page: measures the time from each event, such as a typed key, until its changes are drawn. */
function watchEvents(name) {
  window.times = []
  document.addEventListener(name, () => {
    const start = performance.now()
    setTimeout(() => {
      document.body.getBoundingClientRect()
      window.times.push(performance.now() - start)
    })
  }, true)
}

/** Measures typed keys in the first field with this label. The screen is complete when it shows the text `last`. */
export async function typeInto(browser, address, { guest, slower, field, last }) {
  const page = await openTab(browser, address, { guest, slower })
  await page.getByText(last, { exact: true }).waitFor()
  await page.getByLabel(field).first().click()
  await page.evaluate(watchEvents, 'input')
  for (let round = 0; round < 12; round++) for (const key of ['1', '2', 'Backspace', 'Backspace']) await page.keyboard.press(key, { delay: 50 })
  const time = median(await page.evaluate(() => window.times))
  await page.close()
  return time
}

/** Runs in the page: measures the time from each event, such as a move of the pointer, until the next frame is drawn. */
function watchFrames(name) {
  window.times = []
  let hasMoved = false
  document.addEventListener(name, () => { hasMoved = true }, true)
  const { requestAnimationFrame } = window
  window.requestAnimationFrame = (draw) => requestAnimationFrame((now) => {
    const start = performance.now()
    draw(now)
    if (hasMoved) queueMicrotask(() => {
      document.body.getBoundingClientRect()
      window.times.push(performance.now() - start)
    })
    hasMoved = false
  })
}

/** Measures how a job's card follows the pointer when it is dragged in a backlog. */
export async function dragJob(browser, url, { guest, jobs500 }, slower) {
  const page = await openTab(browser, `${url}/project/backlog/${jobs500}`, { guest, slower })
  const grip = page.getByRole('button', { name: 'Move Walls' }).nth(1)
  await grip.hover()
  await page.evaluate(watchFrames, 'pointermove')
  await page.mouse.down()
  const { x, y } = await grip.boundingBox()
  for (let step = 0; step < 40; step++) {
    await page.mouse.move(x + 9, y + 60 + step % 4 * 106)
    await page.waitForTimeout(40)
  }
  const time = median(await page.evaluate(() => window.times))
  await page.close()
  return time
}

/** Runs in the page: measures how long each task blocks the page. */
function watchStops() {
  window.times = []
  let last = performance.now()
  const { port1, port2 } = new MessageChannel()
  port1.onmessage = () => {
    const now = performance.now()
    window.times.push(now - last)
    last = now
    port2.postMessage(0)
  }
  port2.postMessage(0)
}

/** Scrolls through a report of 10,000 lines. Returns the sixth longest block: the longest ones may have other causes. */
export async function scrollReport(browser, url, { guest }, slower) {
  const page = await openTab(browser, `${url}/reports/detailed`, { guest, slower })
  await page.locator('.opens').first().hover()
  await page.evaluate(watchStops)
  // First fast, then slowly, so that all new rows are drawn and the pointer is above another row after each turn.
  for (const [way, pause] of [[700, 40], [300, 150]]) {
    for (let turn = 0; turn < 60; turn++) {
      await page.mouse.wheel(0, way)
      await page.waitForTimeout(pause)
    }
  }
  const time = await page.evaluate(() => window.times.sort((one, other) => other - one)[5])
  await page.close()
  return time
}

/** Measures scrolling the month by a week with the wheel, forth and back. */
export async function turnMonth(browser, url, { guest }, slower) {
  const page = await openTab(browser, `${url}/agenda`, { guest, slower })
  await page.getByRole('main').getByRole('button', { name: 'Daily' }).click()
  await page.getByRole('menuitemradio', { name: 'Monthly' }).click()
  await page.getByRole('button', { name: /^Visit/ }).first().waitFor()
  const times = []
  for (let round = 0; round < 8; round++) {
    await page.waitForTimeout(500)
    times.push(await page.evaluate((way) => new Promise((done) => requestAnimationFrame(() => {
      const month = document.querySelector('.month')
      const start = performance.now()
      month.dispatchEvent(new WheelEvent('wheel', { deltaY: way * month.querySelector('.row-of-days').offsetHeight, cancelable: true }))
      queueMicrotask(() => {
        document.body.getBoundingClientRect()
        done(performance.now() - start)
      })
    })), round % 2 ? -1 : 1))
  }
  await page.close()
  return median(times)
}

/** Measures how an appointment follows the pointer when it is dragged on the map of its day. */
export async function dragAppointment(browser, url, { guest }, slower) {
  const page = await openTab(browser, `${url}/agenda`, { guest, slower })
  await page.getByRole('main').getByRole('button', { name: /Visit/ }).first().click()
  for (const name of ['Edit', 'Map']) await page.getByRole('dialog').getByRole('button', { name }).click()
  const { x, y } = await page.locator('.placed').boundingBox()
  await page.mouse.move(x + 20, y + 20)
  await page.evaluate(watchEvents, 'pointermove')
  await page.mouse.down()
  for (let step = 0; step < 40; step++) {
    await page.mouse.move(x + 20, y + 20 + step % 4 * 11)
    await page.waitForTimeout(40)
  }
  const time = median(await page.evaluate(() => window.times))
  await page.close()
  return time
}

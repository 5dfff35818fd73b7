// npm run bench: how soon somebody can begin, beside a nearly empty page of the same server in the same run.
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import { version } from '../model/version.js'
import { build } from './build.js'
import { install } from './install.js'
import { startProduct } from './product.js'

process.chdir(`${import.meta.dirname}/..`)
install()
const { chromium } = await import('playwright')
const { runnerImport } = await import('vite')
const { findBrowser } = await import('./browser.js')
const { timeLists } = await import('./benchLists.js')
const { timePhotos } = await import('./benchPhotos.js')

const rounds = 15
const emptyPage = 'build/app/bench-empty.html'
const median = (values) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]
const rounded = (value) => Math.round(value * 10) / 10

/** Runs in the page: notes when bar and menu have been drawn with their texts. */
function watchForTexts() {
  const look = () => {
    if (!['.app-bar', '.left-menu'].every((place) => document.querySelector(place)?.textContent.trim())) return requestAnimationFrame(look)
    requestAnimationFrame(() => {
      window.readableAt = performance.now()
      console.log('readable')
    })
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
  // The page says it by itself: whoever keeps asking it slows it down.
  const readable = page.waitForEvent('console', (message) => message.text() === 'readable')
  await page.goto(address, { waitUntil: 'commit' })
  await readable
  const [...until] = loads
  const time = await page.evaluate(() => window.readableAt)
  await page.close()
  return { time, requests: until.length, bytes: until.reduce((sum, bytes) => sum + bytes, 0) }
}

async function compare(browser, url, slower) {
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

/** Runs in the page: how long the calculator takes for each key until the page is drawn anew. */
async function typeFormula(formula) {
  const times = []
  for (const key of formula) {
    const start = performance.now()
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    await Promise.resolve()
    document.body.getBoundingClientRect()
    times.push(performance.now() - start)
  }
  return times
}

async function calculate(browser, url) {
  const formula = "5' 6 1/2*2+".repeat(19).slice(0, 200)
  const { module: { evaluate } } = await runnerImport('./model/measures/formula.ts')
  const times = Array.from({ length: 1000 }, () => {
    const start = performance.now()
    evaluate(formula, { unit: 'ft' })
    return performance.now() - start
  })
  const page = await browser.newPage()
  await page.goto(url)
  await page.getByRole('button', { name: 'Calculator' }).first().click()
  await page.getByRole('dialog').waitFor()
  return { result: median(times), key: median(await page.evaluate(typeFormula, formula)) }
}

/** Runs in the page: how long each move of a pen takes until the stroke is painted. */
function timeMoves() {
  window.moves = []
  let start
  document.addEventListener('pointermove', () => { start = performance.now() }, true)
  document.addEventListener('pointermove', () => queueMicrotask(() => queueMicrotask(() => {
    // Whoever reads a canvas waits until it is painted.
    document.querySelector('.board canvas').getContext('2d').getImageData(0, 0, 1, 1)
    window.moves.push(performance.now() - start)
  })))
}

/** Draws on a sheet that has 500 strokes already. */
async function draw(browser, url, slower) {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  const wave = (height) => Array.from({ length: 120 }, (_, place) => (place % 2 ? Math.sin(place / 9) / 9 + height : place / 75 - 0.8))
  const objects = Array.from({ length: 500 }, (_, stroke) => ({ type: 1, penWidth: 5, points: wave(stroke / 300 - 0.8) }))
  await page.route(/scrub\/\d/, (route) => route.fulfill({ json: { objects } }))
  await page.goto(`${url}/estimate/new-estimate`)
  for (const name of ['Add images', '+ Drawing', 'Red pen']) await page.getByRole('button', { name }).click()
  if (slower > 1) await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: slower })
  await page.evaluate(timeMoves)
  await page.mouse.move(300, 300)
  await page.mouse.down()
  for (let step = 0; step < 200; step++) await page.mouse.move(600 + 200 * Math.cos(step / 20), 400 + 200 * Math.sin(step / 20))
  const time = median(await page.evaluate(() => window.moves))
  await page.close()
  return time
}

/** How long the totals of a document with two taxes take, in ms. */
async function addUp(count) {
  const { module: { applyTaxes } } = await runnerImport('./model/documents/totalsCalculator.ts')
  const line = (_, index) => ({ productId: 1, customQuantity: 1 + index % 9 / 2, customPrice: 0.37 + index % 100 })
  const lines = Array.from({ length: count }, line)
  const tax = { markup: 10, discount: 3, details: [5, 9.975].map((rate) => ({ enable: true, name: `${rate}`, rate })) }
  return median(Array.from({ length: 300 }, () => {
    const start = performance.now()
    applyTaxes(lines, tax)
    return performance.now() - start
  }))
}

/** How long the server takes for a template with 200 answers and a script that makes 50 lines of them, in ms. */
async function calculateTemplate(url) {
  const children = Array.from({ length: 200 }, (_, index) => ({ __type: 101, name: `Question ${index}`, propName: `q${index}`, visible: true, value: index }))
  const script = 'for i = 1, 50 do addItem{name = "Line " .. i, quantity = form["q" .. i].value, price = 9.5} end'
  const body = JSON.stringify({ design: { __type: 100, name: 'Deck', script, children } })
  const times = []
  for (let round = 0; round < 50; round++) {
    const start = performance.now()
    const answer = await fetch(`${url}/vostrand/api/calc`, { method: 'POST', headers: { 'content-type': 'application/json' }, body })
    const { items } = await answer.json()
    if (items?.length !== 50) throw new Error(`The template gave ${items?.length} lines`)
    times.push(performance.now() - start)
  }
  return median(times)
}

await build()
console.log('\nHow long do lists take on the server?')
console.table(await timeLists())
writeFileSync(emptyPage, '<!doctype html><title>Empty</title><header class="app-bar">Bar</header><nav class="left-menu">Menu</nav>')
const { url, stop } = await startProduct()
const browser = await chromium.launch({ executablePath: findBrowser() })
try {
  console.log(`\nHow soon can the app bar and the menu be read? The middle of ${rounds} visits each.`)
  for (const slower of [1, 4]) {
    console.log(slower === 1 ? '\nOn this computer:' : `\nOn one that is ${slower} times slower:`)
    console.table(await compare(browser, url, slower))
  }
  const [first, all] = ['first.en', 'en'].map((name) => rounded(gzipSync(readFileSync(`build/app/translations/${name}.${version}.json`)).length / 1024))
  console.log(`\nOf that, the texts are ${first} KB; those of all rooms, ${all} KB, come beside the first screen.`)
  const { result, key } = await calculate(browser, url)
  console.log(`\nWith a formula of 200 signs, the calculator needs ${result.toFixed(2)} ms for the result and ${key.toFixed(1)} ms to show a typed key.`)
  const [usual, slow] = [await draw(browser, url, 1), await draw(browser, url, 4)]
  console.log(`\nOver 500 strokes a pen's move is painted after ${usual.toFixed(1)} ms, on a computer that is 4 times slower after ${slow.toFixed(1)} ms.`)
  const [short, long] = [await addUp(1000), await addUp(5000)]
  console.log(`\nThe totals of 5,000 lines with two taxes take ${long.toFixed(2)} ms, ${rounded(long / short)} times those of 1,000.`)
  console.log(`\nA template with 200 answers is calculated in ${rounded(await calculateTemplate(url))} ms.`)
  const photos = await timePhotos(url)
  console.log(`\nWhile ten photos arrive, another request takes ${photos.busy.toFixed(1)} ms, ${rounded(photos.busy / photos.usual)} times as long as usual.`)
} finally {
  await browser.close()
  stop()
  rmSync(emptyPage)
}

// npm run bench: how soon the application stands, beside a nearly empty page of the same server in the same run.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { chromium } from 'playwright'
import { runnerImport } from 'vite'
import { findBrowser } from './browser.js'
import { build } from './build.js'
import { install } from './install.js'
import { gatherTexts } from './texts.js'

process.chdir(new URL('..', import.meta.url).pathname)
install()
await build()
const rounds = 15
const emptyPage = 'build/app/bench-empty.html'
writeFileSync(emptyPage, '<!doctype html><title>Empty</title><header class="app-bar">Bar</header><nav class="left-menu">Menu</nav>')

const data = mkdtempSync(join(tmpdir(), 'bildora-'))
const server = spawn(process.execPath, ['build/server/main.js'], { env: { ...process.env, PORT: '0', BILDORA_DATA: data }, stdio: ['ignore', 'pipe', 'inherit'] })
const url = await new Promise((resolve) => {
  server.stdout.on('data', (text) => {
    const found = /http:\S+/.exec(text)
    if (found) resolve(found[0])
  })
})

/** Runs in the page: notes when bar and menu have been drawn with their texts. */
function watchForTexts() {
  const look = () => {
    if (!['.app-bar', '.left-menu'].every((place) => document.querySelector(place)?.textContent.trim())) return requestAnimationFrame(look)
    requestAnimationFrame(() => { window.stands = performance.now() })
  }
  requestAnimationFrame(look)
}

const median = (values) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]

async function visit(context, path, slower) {
  const page = await context.newPage()
  const session = await context.newCDPSession(page)
  const loads = []
  const started = new Map()
  await session.send('Network.enable')
  session.on('Network.requestWillBeSent', ({ requestId, request }) => started.set(requestId, request.url))
  session.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => loads.push({ url: started.get(requestId), bytes: encodedDataLength }))
  if (slower > 1) await session.send('Emulation.setCPUThrottlingRate', { rate: slower })
  await page.addInitScript(watchForTexts)
  await page.goto(url + path, { waitUntil: 'commit' })
  await page.waitForFunction(() => window.stands, null, { polling: 5 })
  const before = [...loads]
  const time = await page.evaluate(() => window.stands)
  await page.close()
  return { time, requests: before.length, bytes: before.reduce((sum, { bytes }) => sum + bytes, 0) }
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

async function calculate() {
  const formula = "5' 6 1/2*2+".repeat(19).slice(0, 200)
  const { module: { evaluate } } = await runnerImport('./model/formula.ts', { configFile: false })
  const times = Array.from({ length: 1000 }, () => {
    const start = performance.now()
    evaluate(formula, { unit: 'ft' })
    return performance.now() - start
  })
  const page = await browser.newPage()
  await page.goto(url)
  await page.getByRole('button', { name: 'Calculator' }).first().click()
  await page.getByRole('dialog').waitFor()
  console.log('\ncalculator, 200 signs')
  console.log(`  formula ${median(times).toFixed(2)} ms, key ${median(await page.evaluate(typeFormula, formula)).toFixed(1)} ms`)
}

const browser = await chromium.launch({ executablePath: findBrowser() })
try {
  const english = gzipSync(JSON.stringify(gatherTexts().en)).length
  console.log(`texts (English): ${(english / 1024).toFixed(1)} KB`)
  for (const slower of [1, 4]) {
    const results = { first: [], second: [], 'empty page': [] }
    for (let round = 0; round < rounds; round++) {
      const context = await browser.newContext({ viewport: { width: 1280, height: 800 } })
      results['empty page'].push(await visit(context, '/bench-empty.html', slower))
      results.first.push(await visit(context, '/', slower))
      results.second.push(await visit(context, '/', slower))
      await context.close()
    }
    const empty = median(results['empty page'].map(({ time }) => time))
    console.log(slower === 1 ? '\nplain' : `\nprocessor ${slower} times slower`)
    for (const [name, visits] of Object.entries(results)) {
      const time = median(visits.map(({ time }) => time))
      const size = median(visits.map(({ bytes }) => bytes)) / 1024
      const requests = median(visits.map(({ requests }) => requests))
      console.log(`  ${name.padEnd(11)} ${size.toFixed(1).padStart(6)} KB  ${requests} requests  ${time.toFixed(0).padStart(4)} ms  ${(time / empty).toFixed(2)} x empty`)
    }
  }
  await calculate()
} finally {
  await browser.close()
  server.kill()
  rmSync(data, { recursive: true, force: true })
  rmSync(emptyPage)
}

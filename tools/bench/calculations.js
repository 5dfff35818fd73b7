// Measures calculations: formulas, totals, templates.
import { runnerImport } from 'vite'
import { median } from './times.js'

/**
 * Each round is timed separately and the median returned, so a few rounds slowed by compilation or
 * garbage collection hardly count. The work must be synchronous, because a promise that it
 * returned wouldn't be awaited.
 */
function timeIt(work, rounds) {
  return median(Array.from({ length: rounds }, () => {
    const start = performance.now()
    work()
    return performance.now() - start
  }))
}

/** Runs in the page: measures how long the calculator takes for each key, until the page is redrawn. */
async function typeFormula(formula) {
  const times = []
  for (const key of formula) {
    const start = performance.now()
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    // Lets microtasks run that the key's handlers have queued, such as a batched redraw. Reading
    // the box afterwards forces the layout, so that its cost is part of the time.
    await Promise.resolve()
    document.body.getBoundingClientRect()
    times.push(performance.now() - start)
  }
  return times
}

export async function calculate(browser, url) {
  // One pattern has 11 characters, so 19 of them make 209. The cut at 200 leaves 18 whole ones and
  // 5', so that the formula ends with a value and not with an operator.
  const formula = "5' 6 1/2*2+".repeat(19).slice(0, 200)
  const { module: { evaluate } } = await runnerImport('./model/measures/formula.ts')
  const page = await browser.newPage()
  await page.goto(url)
  await page.getByRole('button', { name: 'Calculator' }).first().click()
  await page.getByRole('dialog').waitFor()
  const key = median(await page.evaluate(typeFormula, formula))
  await page.close()
  return { result: timeIt(() => evaluate(formula, { unit: 'ft' }), 1000), key }
}

/** Measures the totals of a document with two taxes. */
export async function addUp(count) {
  const { module: { applyTaxes } } = await runnerImport('./model/documents/totalsCalculator.ts')
  // Quantities run from 1 to 5 in halves, prices from 0.37 to 99.37: index 10 gives 1.5 at 10.37.
  const line = (_, index) => ({ productId: 1, customQuantity: 1 + index % 9 / 2, customPrice: 0.37 + index % 100 })
  const lines = Array.from({ length: count }, line)
  const tax = { markup: 10, discount: 3, details: [5, 9.975].map((rate) => ({ enable: true, name: `${rate}`, rate })) }
  return timeIt(() => applyTaxes(lines, tax), 300)
}

/** Measures the server's time for a template with 200 answers and a script that makes 50 lines of them. */
export async function calculateTemplate(url) {
  const children = Array.from({ length: 200 }, (_, index) => ({ __type: 101, name: `Question ${index}`, propName: `q${index}`, visible: true, value: index }))
  const script = 'for i = 1, 50 do addItem{name = "Line " .. i, quantity = form["q" .. i].value, price = 9.5} end'
  const body = JSON.stringify({ design: { __type: 100, name: 'Deck', script, children } })
  const times = []
  for (let round = 0; round < 50; round++) {
    const start = performance.now()
    const answer = await fetch(`${url}/vostrand/api/calc`, { method: 'POST', headers: { 'content-type': 'application/json' }, body })
    const { items } = await answer.json()
    // A failing script could answer quickly, so a wrong number of lines stops the measuring rather
    // than improving the median.
    if (items?.length !== 50) throw new Error(`The template gave ${items?.length} lines`)
    times.push(performance.now() - start)
  }
  return median(times)
}

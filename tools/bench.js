// npm run bench: measures how soon the first screen can be used, and how long users wait for large lists and documents.
import { rmSync, statSync, writeFileSync } from 'node:fs'
import { version } from '../model/version.js'
import { build } from './build.js'
import { install } from './install.js'
import { startProduct } from './product.js'

// Paths such as `build/app` below are relative, so the folder of the project has to be the current
// one, wherever the command was started.
process.chdir(`${import.meta.dirname}/..`)
install()
// Has to come first: running TypeScript below switches this process to development mode.
await build()
/**
 * Imports at the top would be evaluated before `install` and `build` have run. With `import()`
 * these modules are loaded at this point, after both.
 */
const { chromium } = await import('playwright')
const { findBrowser, withoutOthers } = await import('./browser.js')
const { addUp, calculate, calculateTemplate } = await import('./bench/calculations.js')
const { timeInCrowd } = await import('./bench/crowd.js')
const { draw } = await import('./bench/drawing.js')
const { compareVisits, rounds, sizeOf } = await import('./bench/firstScreen.js')
const { timeImport } = await import('./bench/imports.js')
const { sizes, timeLists } = await import('./bench/lists.js')
const { timePhotos } = await import('./bench/photos.js')
const { dragAppointment, dragJob, openClients, openDaily, openEstimates, scrollReport, turnMonth, typeInto } = await import('./bench/screens.js')
const { openSent } = await import('./bench/sentDocument.js')
const { rounded } = await import('./bench/times.js')
const { fillFolder } = await import('./bench/workspaces.js')

const emptyPage = 'build/app/bench-empty.html'
const say = (text) => console.log(`\n${text}`)

// A bar and a menu without any script. The page is written after the build, into its folder, and
// removed at the end.
writeFileSync(emptyPage, '<!doctype html><title>Empty</title><header class="app-bar">Bar</header><nav class="left-menu">Menu</nav>')
/**
 * The folder has to be filled before the product starts on it. `guests`, `large` and `crew` are
 * handed to the measurements below.
 */
const { data, guests, large, crew } = await fillFolder(sizes)
const { url, stop } = await startProduct(data)
const browser = await chromium.launch({ executablePath: findBrowser(), args: [withoutOthers(url)] })

/** Measures on this computer, and as if it were four times slower. */
async function twice(measure) {
  // The second measurement starts when the first has ended, so they don't slow each other down.
  const [usual, slow] = [await measure(1), await measure(4)]
  return `after ${usual.toFixed(1)} ms, on a computer that is 4 times slower after ${slow.toFixed(1)} ms`
}

// From here on a failed measurement still leads to `finally`, which closes the browser and stops
// the product.
try {
  say('How many ms does the server take for lists and searches?')
  const { table, directory, jobs, report, week, free, detailed, beside } = await timeLists(url, { guests, large, crew })
  console.table(table)
  // The aims are printed next to the results for the reader. Missing one doesn't end the run.
  say(`Among 10,000 businesses the directory's first page takes ${directory.first} ms, its last ${directory.last} ms (aim: 20), a search by name ${directory.found} ms (aim: 50), one by trade ${directory.trade} ms.`)
  say(`The first page of 10,000 jobs takes ${jobs.boss} ms for their owner, ${jobs.helper} ms for a member who sees those of two teams (aim: twice at most).`)
  say(`The report of a project with 2,000 jobs takes ${report} ms.`)
  say(`A week among 10,000 appointments takes ${week} ms, the free times of two weeks ${free} ms.`)
  say(`A detailed report of 10,000 records takes ${detailed} ms; another business waits ${beside} ms meanwhile.`)

  say(`How soon can the app bar and the menu be read? The middle of ${rounds} visits each.`)
  for (const slower of [1, 4]) {
    say(slower === 1 ? 'On this computer:' : `On one that is ${slower} times slower:`)
    console.table(await compareVisits(browser, url, slower))
  }
  // Takes the size of the compressed files in KB. The version is part of their names, so it has to
  // be that of the build above.
  const [first, all] = ['first.en', 'en'].map((name) => rounded(statSync(`build/app/translations/${name}.${version}.json.br`).size / 1024))
  say(`Of that, the texts are ${first} KB; those of all features, ${all} KB, come beside the first screen.`)
  const opened = []
  // The order of these addresses is that of `opened[0]` to `opened[5]` in the sentence below, so a
  // new one needs its place in both. They are loaded one after another.
  for (const path of [`/estimate/${large.short}`, `/job/${large.job}`, '/template-edit', '/agenda', '/timesheet', '/reports']) opened.push(await sizeOf(browser, url, path, large.guest))
  say(`Whoever has seen it loads ${opened[0]} KB more for the first estimate, ${opened[1]} KB for a job, ${opened[2]} KB for the editor of templates, ${opened[3]} KB for the agenda, ${opened[4]} KB for hours, ${opened[5]} KB for reports.`)

  // The first two guests are compared, one with 100 clients and one with 10,000. The ratio tells
  // more than the time alone: near 1, the length of the list hardly matters.
  const [few, many] = await openClients(browser, url, guests.slice(0, 2))
  say(`The list of 10,000 clients opens in ${Math.round(many)} ms, ${rounded(many / few)} times as long as that of 100.`)
  const [short, long] = await openEstimates(browser, url, large)
  say(`An estimate with 1,000 lines opens in ${Math.round(long)} ms, ${rounded(long / short)} times as long as one with 10.`)
  say('On a computer that is 4 times slower, how many ms until what was clicked can be read?')
  console.table(await openDaily(browser, url, large))
  const { guest } = large
  // `field` is where the key is typed. The lines are counted from 0, so 'Board 999' is the last of
  // 1,000, as 'Question 199' is the last of 200 below.
  const quantity = { guest, field: 'Quantity', last: 'Board 999' }
  // `twice` hands in 1 or 4 as `slower`, and the rest of the options stays the same for both runs.
  say(`A key in one of its quantities is drawn with the new total ${await twice((slower) => typeInto(browser, `${url}/estimate/${large.long}`, { ...quantity, slower }))}.`)
  const question = { guest, field: 'Question 0', last: 'Question 199' }
  say(`A key in a template with 200 questions is drawn ${await twice((slower) => typeInto(browser, `${url}/template/${large.form}`, { ...question, slower }))}.`)
  say(`A job that is dragged among 500 follows ${await twice((slower) => dragJob(browser, url, large, slower))}.`)
  say(`Over 500 strokes a pen's move is painted ${await twice((slower) => draw(browser, url, slower))}.`)

  // Unlike most measurements in the browser, this one isn't run with `twice`; it gives a single
  // time for a slow phone.
  const sent = await openSent(browser, url, large)
  say(`On a slow phone a client reads an estimate behind its link after ${sent.ms} ms (aim: 1800), with ${sent.script} KB of script (aim: 320).`)

  say(`The next week of a month with 500 appointments is drawn ${await twice((slower) => turnMonth(browser, url, large, slower))}.`)
  say(`An appointment that is dragged on the map of its day follows ${await twice((slower) => dragAppointment(browser, url, large, slower))}.`)
  say(`Scrolling in a report of 10,000 lines goes on ${await twice((slower) => scrollReport(browser, url, large, slower))}.`)

  const { result, key } = await calculate(browser, url)
  say(`With a formula of 200 signs, the calculator needs ${result.toFixed(2)} ms for the result and ${key.toFixed(1)} ms to show a typed key.`)
  // Five times as many lines should take about five times as long. A ratio near 25 would mean that
  // the time grows with the square of the lines.
  const [thousand, five] = [await addUp(1000), await addUp(5000)]
  say(`The totals of 5,000 lines with two taxes take ${five.toFixed(2)} ms, ${rounded(five / thousand)} times those of 1,000.`)
  say(`A template with 200 answers is calculated in ${rounded(await calculateTemplate(url))} ms.`)
  const photos = await timePhotos(url)
  // Compares a request during the uploads with the same measure in quiet: 6 ms against a usual 3
  // ms would be printed as 2 times.
  say(`While ten photos arrive, another request takes ${photos.busy.toFixed(1)} ms, ${rounded(photos.busy / photos.usual)} times as long as usual.`)
  const imported = await timeImport(url)
  say(`10,000 items are imported in ${rounded(imported.seconds)} s; another business waits at most ${imported.waited} ms meanwhile (aim: 50).`)
  const crowded = await timeInCrowd(url)
  say(`In a crowd of guests a business waits at most ${crowded.list} ms for a list (aim: 400), and ${crowded.sheet} s for a PDF (aim: 3).`)
} finally {
  // Runs after a failure as well. Otherwise the browser and the product would go on running, and
  // the empty page would stay in the built app.
  await browser.close()
  stop()
  rmSync(emptyPage)
}

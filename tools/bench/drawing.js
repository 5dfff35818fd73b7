// Measures how soon a pen's move is painted on a drawing that already has 500 strokes.
import { median, openTab } from './times.js'

/** Runs in the page: measures how long each move of a pen takes until the stroke is painted. */
function timeMoves() {
  window.moves = []
  let start
  document.addEventListener('pointermove', () => { start = performance.now() }, true)
  document.addEventListener('pointermove', () => queueMicrotask(() => queueMicrotask(() => {
    // Reading from a canvas waits until it is painted.
    document.querySelector('.board canvas').getContext('2d').getImageData(0, 0, 1, 1)
    window.moves.push(performance.now() - start)
  })))
}

export async function draw(browser, url, slower) {
  const wave = (height) => Array.from({ length: 120 }, (_, place) => (place % 2 ? Math.sin(place / 9) / 9 + height : place / 75 - 0.8))
  const objects = Array.from({ length: 500 }, (_, stroke) => ({ type: 1, penWidth: 5, points: wave(stroke / 300 - 0.8) }))
  const page = await openTab(browser, `${url}/estimate/new-estimate`, { slower })
  await page.route(/scrub\/\d/, (route) => route.fulfill({ json: { objects } }))
  for (const name of ['Add images', '+ Drawing', 'Red pen']) await page.getByRole('button', { name }).click()
  await page.evaluate(timeMoves)
  await page.mouse.move(300, 300)
  await page.mouse.down()
  for (let step = 0; step < 100; step++) await page.mouse.move(600 + 200 * Math.cos(step / 20), 400 + 200 * Math.sin(step / 20))
  const time = median(await page.evaluate(() => window.moves))
  await page.close()
  return time
}

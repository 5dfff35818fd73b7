// Measures how long another request waits while ten photos of 12 megapixels arrive.
import { randomBytes } from 'node:crypto'
import sharp from 'sharp'
import { median } from './times.js'

export async function timePhotos(url) {
  const guest = await (await fetch(`${url}/vostrand/api/guest`)).json()
  // The options are spread last, so headers among them would replace the Guest-Auth header.
  const ask = (path, options) => fetch(`${url}/vostrand/api/${path}`, { headers: { 'Guest-Auth': guest }, ...options }).then((answer) => answer.text())
  const photo = await sharp(randomBytes(4000 * 3000 * 3), { raw: { width: 4000, height: 3000, channels: 3 } }).blur(1.5).jpeg().toBuffer()
  const send = () => {
    const form = new FormData()
    form.append('file', new Blob([photo]), 'wall.jpg')
    return ask('upload/photo?convert=1', { method: 'POST', body: form })
  }
  // Finished before any timing, so that work which a server does only for its first photo falls
  // into neither figure.
  await send()

  // Sends one request after another until the condition holds, which is checked before each: a
  // count of times in the first call, the flag in the second.
  async function timesUntil(isOver) {
    const times = []
    while (!isOver(times)) {
      const start = performance.now()
      await ask('user')
      times.push(performance.now() - start)
    }
    return median(times)
  }
  const usual = await timesUntil((times) => times.length === 200)
  let hasArrived = false
  async function sendAll() {
    for (let round = 0; round < 6; round++) await Promise.all(Array.from({ length: 10 }, send))
    hasArrived = true
  }
  // Not awaited, so that the small requests are timed while six rounds of ten photos arrive.
  sendAll()
  return { usual, busy: await timesUntil(() => hasArrived) }
}

import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { parentPort } from 'node:worker_threads'
import { gunzipSync } from 'node:zlib'
import { createOCREngine } from 'tesseract-wasm'

const { resolve } = createRequire(import.meta.url)
const engine = await createOCREngine({ wasmBinary: readFileSync(join(dirname(resolve('tesseract-wasm')), 'tesseract-core.wasm')) })
engine.loadModel(gunzipSync(readFileSync(resolve('@tesseract.js-data/eng/4.0.0_best_int/eng.traineddata.gz'))))

/** Page segmentation mode that finds text anywhere. Modes that look for columns would separate totals from their amounts. */
const sparseText = '11'
const startsLine = 1

const middle = ({ left, right, top, bottom }) => ({ x: (left + right) / 2, y: (top + bottom) / 2 })

/** Returns the slope of the rows of text, because photos are often slanted. */
function slopeOf(words) {
  const slopes = []
  for (let i = 1; i < words.length; i++) {
    const [one, next] = [words[i - 1], words[i]]
    if (next.flags & startsLine || next.rect.left <= one.rect.right) continue
    const [from, to] = [middle(one.rect), middle(next.rect)]
    slopes.push((to.y - from.y) / (to.x - from.x))
  }
  return slopes.sort((a, b) => a - b)[slopes.length >> 1] ?? 0
}

/** Groups words into rows by their height along the slope, however far apart they are. */
function rowsOf(words, slope) {
  const heightOf = ({ rect }) => middle(rect).y - slope * middle(rect).x
  const rows = []
  for (const word of words.sort((a, b) => heightOf(a) - heightOf(b))) {
    const size = word.rect.bottom - word.rect.top
    const row = rows.at(-1)
    if (row && heightOf(word) - row.height < Math.max(size, row.size) * 0.6) row.words.push(word)
    else rows.push({ height: heightOf(word), size, words: [word] })
  }
  return rows.map(({ words: [...words] }) => ({
    text: words.sort((a, b) => a.rect.left - b.rect.left).map(({ text }) => text.trim()).join(' '),
    size: Math.max(...words.map(({ rect }) => rect.bottom - rect.top)),
  }))
}

/** Reads the rows of text in a grayscale picture. */
function read({ pixels, width, height }) {
  const data = new Uint8ClampedArray(pixels.length * 4).fill(255)
  pixels.forEach((shade, i) => data.fill(shade, i * 4, i * 4 + 3))
  engine.loadImage({ data, width, height })
  engine.setVariable('tessedit_pageseg_mode', sparseText)
  const words = engine.getTextBoxes('word').filter(({ text, confidence }) => text.trim() && confidence > 0.3)
  engine.clearImage()
  const slope = slopeOf(words)
  return { rows: rowsOf(words, slope), slope }
}

parentPort.on('message', (picture) => parentPort.postMessage(read(picture)))
parentPort.postMessage('ready')

// Compresses all files for browsers as much as possible. This takes seconds, too long to do it for each request.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress } from 'node:zlib'

const folder = `${process.argv[2]}/app`
const texts = readdirSync(folder, { recursive: true }).filter((name) => /\.(css|html|js|json|svg)$/.test(name)).map((name) => join(folder, name))
await Promise.all(texts.map(async (file) => writeFileSync(`${file}.br`, await promisify(brotliCompress)(readFileSync(file)))))

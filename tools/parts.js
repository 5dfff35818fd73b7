// Builds application and server into the folder of the first argument.
import { build } from 'vite'

const folder = process.argv[2]
await build({ logLevel: 'warn', build: { outDir: `../${folder}/app` } })
await build({
  logLevel: 'warn',
  configFile: false,
  build: {
    ssr: true, outDir: `${folder}/server`, emptyOutDir: true, target: 'node20', minify: false,
    // Each worker thread needs its own entry file.
    rolldownOptions: { input: ['server/main.ts', 'server/templates/scriptWorker.js', 'server/transactions/receiptWorker.js', 'server/exchange/fileWorker.js'] },
  },
})
await import('./frame.js')
await import('./pack.js')
process.exit() // Modules imported by frame.js run timers, which would keep this process alive.

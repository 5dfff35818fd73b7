// npm run dev: application and API on one port, both renewed when their files change.
import { createServer } from 'vite'
import { install } from './install.js'

process.chdir(new URL('..', import.meta.url).pathname)
install()
const port = Number(process.env.PORT || 8080)
const data = process.env.BILDORA_DATA || 'data'

/** The local server runs inside the one that renews the pages. */
function api() {
  let house
  return {
    name: 'api',
    async configureServer(server) {
      async function load() {
        const { createServer } = await server.ssrLoadModule(`${process.cwd()}/server/createServer.ts`)
        await house?.close()
        house = await createServer({ data })
      }
      let timer
      server.watcher.add([`${process.cwd()}/server`, `${process.cwd()}/model`])
      server.watcher.on('change', (file) => {
        if (!/[\\/](server|model)[\\/]/.test(file)) return
        clearTimeout(timer)
        timer = setTimeout(() => load().catch((failure) => console.error(failure)), 100)
      })
      await load()
      server.middlewares.use((request, response, next) => {
        if (request.url.startsWith('/vostrand/')) house.app.routing(request, response)
        else next()
      })
    },
  }
}

const server = await createServer({
  plugins: [api()],
  cacheDir: `${process.cwd()}/build/dev-${port}`,
  server: { port, strictPort: true, host: true },
})
await server.listen()
console.log(`Bildora is ready at http://localhost:${port}`)

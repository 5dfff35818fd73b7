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
  let loaded = Promise.resolve()
  return {
    name: 'api',
    async configureServer(server) {
      async function renew() {
        const { createServer } = await server.ssrLoadModule(`${process.cwd()}/server/createServer.ts`)
        // One server a folder: the next begins when the last has ended.
        const last = house
        house = undefined
        await last?.close()
        house = await createServer({ data })
      }
      const load = () => (loaded = loaded.then(renew).catch((failure) => console.error(failure)))
      let timer
      server.watcher.add([`${process.cwd()}/server`, `${process.cwd()}/model`])
      server.watcher.on('change', (file) => {
        if (!/[\\/](server|model)[\\/]/.test(file)) return
        clearTimeout(timer)
        timer = setTimeout(load, 100)
      })
      await load()
      server.middlewares.use(async (request, response, next) => {
        if (!request.url.startsWith('/vostrand/')) return next()
        await loaded
        if (house) house.app.routing(request, response)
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

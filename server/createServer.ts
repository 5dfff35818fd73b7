import fastify, { type FastifyInstance } from 'fastify'
import { openDatabase, type Database } from './database'
import { pages } from './pages'

export interface Options {
  /** The folder of the database, the pictures and the outbox. */
  data: string
  port?: number
  /** The built application; without it the server answers the API alone. */
  pages?: string
}

/** What every resource is given. Nothing of the server lives outside it, so several can run side by side. */
export interface House {
  app: FastifyInstance
  db: Database
  data: string
}

export async function createServer({ data, port = 0, pages: folder }: Options) {
  const app = fastify({ bodyLimit: 20_000_000 })
  const house: House = { app, db: openDatabase(data), data }
  if (folder) pages(house, folder)
  await app.listen({ port, host: '::' })
  const address = app.server.address() as { port: number }
  return {
    app,
    url: `http://localhost:${address.port}`,
    async close() {
      await app.close()
      house.db.close()
    },
  }
}

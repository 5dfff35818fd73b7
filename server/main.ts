import { createServer } from './createServer'

const { url } = await createServer({ data: process.env.BILDORA_DATA || 'data', port: Number(process.env.PORT || 8080), pages: 'build/app' })
console.log(`Bildora is ready at ${url}`)

import { createServer } from './core/createServer'

const {
  PORT, BILDORA_DATA, BILDORA_ADDRESS, BILDORA_CITY, BILDORA_CONVENIENCE_FEE, BILDORA_DEMO_PROVIDER,
  VITE_SUPPORT_EMAIL, VITE_ASSISTANT_EMAIL, VITE_ADMINISTRATOR,
} = process.env

// All that it keeps is for its owner alone.
process.umask(0o077)

// Whoever read the log may be gone; that is no reason to stop.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

try {
  const { url, close } = await createServer({
    data: BILDORA_DATA || 'data',
    port: Number(PORT || 8080),
    pages: 'build/app',
    address: BILDORA_ADDRESS,
    supportEmail: VITE_SUPPORT_EMAIL,
    assistantEmail: VITE_ASSISTANT_EMAIL,
    administrator: VITE_ADMINISTRATOR,
    demoProvider: !!BILDORA_DEMO_PROVIDER,
    convenienceFee: Number(BILDORA_CONVENIENCE_FEE) || 0,
    ...BILDORA_CITY && { city: BILDORA_CITY },
  })
  for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, close)
  console.log(`Bildora is ready at ${url}`)
} catch (failure) {
  console.error(`Bildora could not start: ${(failure as Error).message}`)
  process.exitCode = 1
}

import { late } from '../core/late'
import { shell } from '../core/navigation/shell'

const load = () => import('./ownerParts')

// It comes along with the screen itself, also when that is fetched ahead. Without a connection it is asked for again where it is drawn.
if (!shell.preview) load().catch(() => {})

/** Of ownerParts.ts, which a client doesn't load: const DocumentBar = ownerPart('DocumentBar') */
export const ownerPart = (name: keyof Awaited<ReturnType<typeof load>>) => late(async () => (await load())[name])

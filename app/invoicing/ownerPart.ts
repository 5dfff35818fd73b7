import { lazy } from '../core/lazy'
import { shell } from '../core/navigation/shell'

const load = () => import('./ownerParts')

// Starts loading together with the screen. If that fails, the parts are requested again when they are shown.
if (!shell.preview) load().catch(() => {})

/** Returns a component of ownerParts.ts, which clients don't load: const DocumentBar = ownerPart('DocumentBar') */
export const ownerPart = (name: keyof Awaited<ReturnType<typeof load>>) => lazy(async () => (await load())[name])

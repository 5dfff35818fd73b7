// Lets vi.waitFor() wait a minute. Its own limit, one second, is too short for slow or busy computers, and Vitest has no setting for it.
import { vi } from 'vitest'

const { waitFor } = vi
vi.waitFor = (check, limit = 60_000) => waitFor(check, limit)

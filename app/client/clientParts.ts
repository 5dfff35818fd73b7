import type { Client } from '../../model/client'

/** Whoever was given work for a client sees where to go and whom to call, and not whose client it is. */
export const isToldInPart = (client?: Client & { userId?: unknown }) => !!client?.id && !client.userId

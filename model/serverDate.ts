/** A date as a server writes it: ISO 8601 or /Date(milliseconds)/. For the way back there is toISOString(). */
export function readServerDate<Empty extends '' | null | undefined>(text: string | Empty): Date | Empty {
  if (!text) return text as Empty
  const ms = /^\/Date\((-?\d+)/.exec(text)?.[1]
  return new Date(ms ? Number(ms) : text)
}

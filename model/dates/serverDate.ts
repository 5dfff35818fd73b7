/** A date as a server writes it, ISO 8601 or /Date(milliseconds)/; what is empty stays so. For the way back there is toISOString(). */
export function readServerDate<Text extends string | null | undefined>(text: Text) {
  const ms = text && /^\/Date\((-?\d+)/.exec(text)?.[1]
  return (text && new Date(ms ? Number(ms) : text)) as Text extends string ? Date : Text
}

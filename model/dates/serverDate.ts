/** Reads a date from the server, as ISO 8601 or /Date(milliseconds)/; empty values stay as they are. To write one, use toISOString(). */
export function readServerDate<Text extends string | null | undefined>(text: Text) {
  const ms = text && /^\/Date\((-?\d+)/.exec(text)?.[1]
  return (text && new Date(ms ? Number(ms) : text)) as Text extends string ? Date : Text
}

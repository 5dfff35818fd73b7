/** The calendar day of a moment where somebody lives: 2026-03-01. Days written like this compare as text. */
export function dayIn(moment: Date | string, timeZone = 'UTC') {
  const date = new Date(moment)
  try {
    return new Intl.DateTimeFormat('en-CA', { timeZone, year: 'numeric', month: '2-digit', day: '2-digit' }).format(date)
  } catch {
    // A zone that this machine doesn't know.
    return date.toISOString().slice(0, 10)
  }
}

export const laterDay = (day: string, days: number) => new Date(Date.parse(day) + days * 86_400_000).toISOString().slice(0, 10)

/** From the first moment to the last one, which doesn't count. */
export interface Span { start: number, end: number }

/** What is left of some spans when others are taken out. */
export function withoutSpans(spans: Span[], taken: Span[]) {
  return taken.reduce((left, { start, end }) => left.flatMap((span) => {
    if (end <= span.start || start >= span.end) return [span]
    return [{ start: span.start, end: start }, { start: end, end: span.end }].filter((part) => part.start < part.end)
  }), spans)
}

/** Spans that touch or overlap as one, the earliest first. */
export function joinSpans(spans: Span[]) {
  const joined: Span[] = []
  for (const span of [...spans].sort((a, b) => a.start - b.start)) {
    const last = joined.at(-1)
    if (last && span.start <= last.end) last.end = Math.max(last.end, span.end)
    else joined.push({ ...span })
  }
  return joined
}

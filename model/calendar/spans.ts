/** From the first moment to the last one, which doesn't count. */
export interface Span { start: number, end: number }

/** What is left of some joined spans when others are taken out. */
export function withoutSpans(spans: Span[], taken: Span[]) {
  const gaps = joinSpans(taken)
  let next = 0
  return spans.flatMap(({ start, end }) => {
    const left: Span[] = []
    while (next < gaps.length && gaps[next].end <= start) next++
    for (let i = next; i < gaps.length && gaps[i].start < end; i++) {
      if (gaps[i].start > start) left.push({ start, end: gaps[i].start })
      start = gaps[i].end
    }
    return start < end ? [...left, { start, end }] : left
  })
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

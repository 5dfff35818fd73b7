/** A period of time; `end` itself doesn't belong to it. */
export interface Span { start: number, end: number }

/** Returns what is left of `spans` without the `taken` ones. `spans` must be sorted and separate, as `joinSpans` returns them. */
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

/** Sorts spans, and merges those that touch or overlap. */
export function joinSpans(spans: Span[]) {
  const joined: Span[] = []
  for (const span of [...spans].sort((a, b) => a.start - b.start)) {
    const last = joined.at(-1)
    if (last && span.start <= last.end) last.end = Math.max(last.end, span.end)
    else joined.push({ ...span })
  }
  return joined
}

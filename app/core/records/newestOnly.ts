/**
 * For questions that overtake each other: only the answer to the newest one counts.
 *   const ask = newestOnly()
 *   const isNewest = ask()
 *   const answer = await service.get(id)
 *   if (isNewest()) record.value = answer
 */
export function newestOnly() {
  let newest = 0
  return () => {
    const mine = ++newest
    return () => mine === newest
  }
}

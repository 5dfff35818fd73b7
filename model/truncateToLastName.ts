interface Named { name?: string | null }

const lowerName = ({ name }: Named) => (name ?? '').toLowerCase()

/** Sorts by name and drops the entries after `last`, for merging another list into one page of a longer list. */
export const truncateToLastName = <T extends Named>(list: T[], last: Named) => list
  .filter((entry) => lowerName(entry) <= lowerName(last))
  .sort((a, b) => (lowerName(a) < lowerName(b) ? -1 : 1))

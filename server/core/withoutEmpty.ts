/** Removes empty query parameters, such as that of an empty search box. */
export const withoutEmpty = (query: Record<string, string | undefined>) =>
  Object.fromEntries(Object.entries(query).filter(([, value]) => value))

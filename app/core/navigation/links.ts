const schemes = ['http', 'https', 'ftp', 'mailto', 'chrome-extension', 'geo', 'maps', 'tel']

/** Returns the address if it is relative or has a known scheme, else undefined, as for javascript: */
export function safeLink(address: string | null | undefined): string | undefined {
  if (!address) return undefined
  // Browsers drop control characters and blanks inside a scheme, so look at it without them.
  const scheme = /^([^/?#:]*):/.exec(address.replace(/[\u0000-\u0020]/g, ''))?.[1]
  return scheme === undefined || schemes.includes(scheme.toLowerCase()) ? address : undefined
}

/** Returns the address of a website that was typed by a user, often without https: www.roy.example */
export const siteAddress = (website: string | null | undefined) => (!website || /^https?:/i.test(website) ? website : `https://${website}`)

/** Returns the address of one of the application's own pictures. */
export const asset = (path: string) => `/assets/${path}`

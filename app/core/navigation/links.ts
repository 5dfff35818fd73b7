const schemes = ['http', 'https', 'ftp', 'mailto', 'chrome-extension', 'geo', 'maps', 'tel']

/** An address that may be followed: relative, or of a known scheme. Anything else becomes inert. */
export function safeLink(address: string | null | undefined): string | undefined {
  if (!address) return undefined
  // Browsers drop control characters and blanks inside a scheme, so look at it without them.
  const scheme = /^([^/?#:]*):/.exec(address.replace(/[\u0000-\u0020]/g, ''))?.[1]
  return scheme === undefined || schemes.includes(scheme.toLowerCase()) ? address : undefined
}

/** The address of a website as its owner wrote it, often without a scheme: www.roy.example */
export const siteAddress = (website: string | null | undefined) => (!website || /^https?:/i.test(website) ? website : `https://${website}`)

/** One of the application's own pictures. */
export const asset = (path: string) => `/assets/${path}`

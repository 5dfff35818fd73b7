const schemes = ['http', 'https', 'ftp', 'mailto', 'chrome-extension', 'geo', 'maps', 'tel']

/** An address that may be followed: relative, or of a known scheme. Anything else becomes inert. */
export function safeLink(address: string | null | undefined): string | undefined {
  if (!address) return undefined
  // Browsers drop control characters and blanks inside a scheme, so look at it without them.
  const scheme = /^([^/?#:]*):/.exec(address.replace(/[\u0000-\u0020]/g, ''))?.[1]
  return scheme === undefined || schemes.includes(scheme.toLowerCase()) ? address : undefined
}

/** One of the application's own pictures. */
export const asset = (path: string) => `/assets/${path}`

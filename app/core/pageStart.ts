// Rules that index.html needs before any script has loaded. The build also writes this file into the page, so it imports nothing.

/** Returns whether a page is for clients, who open it by a link. */
export const isForClients = (path: string) =>
  /^(\/(en|fr))?\/((estimate|invoice|job|showroom)-preview|payment-received|form-emb|feed|schedule|unsubscribe)\//.test(path)

/**
 * Returns the language that the address names (?lang=fr or /fr/estimates) if the page must change to it. Clients always get the language of
 * their link. Members keep the language in which they work: otherwise the first link from a business with another language would change it.
 */
export function languageOfLink({ pathname, search }: { pathname: string, search: string }, chosen: unknown, isMember: unknown) {
  const asked = /[?&]lang=(en|fr|es)(&|$)/.exec(search) ?? /^\/(en|fr)(\/|$)/.exec(pathname)
  return asked && (!chosen || (!isMember && isForClients(pathname))) ? asked[1] as 'en' | 'fr' | 'es' : undefined
}

/** Returns the browser's language if there are texts for it, else English. */
export const browserLanguage = () => (/^(fr|es)\b/.exec(globalThis.navigator?.language)?.[0] ?? 'en') as 'en' | 'fr' | 'es'

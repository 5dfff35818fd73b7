/** The end of an address that tells people what it opens: Oak 2x4 Post (8') is oak-2x4-post--8- */
export const formatUrlString = (text: string) => text.replace(/["']/g, '').replace(/[^a-z0-9]/gi, '-').toLowerCase()

/** Makes a readable end of an address from a name: Oak 2x4 Post (8') becomes oak-2x4-post--8- */
export const formatUrlString = (text: string) => text.replace(/["']/g, '').replace(/[^a-z0-9]/gi, '-').toLowerCase()

/** Adds an external script to the page. Resolves when it has run. */
export const loadScript = (src: string) => new Promise((loaded, failed) => {
  document.head.append(Object.assign(document.createElement('script'), { src, onload: loaded, onerror: failed }))
})

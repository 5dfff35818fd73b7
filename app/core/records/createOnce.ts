/**
 * Makes one record of a creation that is tried again, also when only its answer was lost: each try carries the same `requestKey`
 * until one has succeeded.
 *   const once = createOnce()
 *   const client = await once((requestKey) => clientService.create(client, { requestKey }))
 */
export function createOnce() {
  let key = randomKey()
  return async <T>(create: (requestKey: string) => Promise<T>) => {
    const answer = await create(key)
    key = randomKey()
    return answer
  }
}

/** crypto.randomUUID is missing where a page came without https, as from a computer in the same network. */
export const randomKey = () => crypto.getRandomValues(new Uint32Array(4)).join('-')

/**
 * Makes one record of a creation that is tried again, also when only its answer was lost: each try carries the same `requestKey`
 * until one has succeeded.
 *   const once = createOnce()
 *   const client = await once((requestKey) => clientService.create(client, { requestKey }))
 */
export function createOnce() {
  let key: string = crypto.randomUUID()
  return async <T>(create: (requestKey: string) => Promise<T>) => {
    const answer = await create(key)
    key = crypto.randomUUID()
    return answer
  }
}

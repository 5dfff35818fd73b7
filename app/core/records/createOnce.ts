/**
 * Makes one record of a creation that is tried again, also when only its answer was lost: each try carries the same `requestKey`
 * until one has succeeded.
 *   const once = createOnce()
 *   const client = await once((requestKey) => clientService.create(client, { requestKey }))
 * What can't be changed any more, such as a message, is named too: another text is another message, not the next try.
 *   await once((requestKey) => commentService.addComment(type, refId, text, { requestKey }), text)
 */
export function createOnce() {
  let key = randomKey()
  let tried: string | undefined
  return async <T>(create: (requestKey: string) => Promise<T>, content?: unknown) => {
    const wanted = JSON.stringify(content)
    if (wanted !== tried) key = randomKey()
    tried = wanted
    const answer = await create(key)
    key = randomKey()
    return answer
  }
}

/**
 * The same for a record that is still edited when it is tried again: what changed since the try whose answer was lost is stored, too.
 *   const store = recordOnce(timesheetService.postWorkLog, timesheetService.updateWorkLog)
 */
export function recordOnce<T extends object>(
  create: (record: T, requestKey: string) => Promise<T>, update: (record: T, before: T) => Promise<T>,
) {
  const once = createOnce()
  let tried: string | undefined
  let made: T | undefined
  return async (record: T) => {
    tried ??= JSON.stringify(record)
    made ??= await once((requestKey) => create(record, requestKey))
    return JSON.stringify(record) === tried ? made : update({ ...made, ...record, id: (made as { id?: unknown }).id }, made)
  }
}

/** crypto.randomUUID is missing where a page came without https, as from a computer in the same network. */
export const randomKey = () => crypto.getRandomValues(new Uint32Array(4)).join('-')

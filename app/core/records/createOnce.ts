/**
 * Prevents duplicate records when a creation is sent again after a failure, such as a lost response: all attempts have the same
 * `requestKey`, until one succeeds.
 *   const once = createOnce()
 *   const client = await once((requestKey) => clientService.create(client, { requestKey }))
 * For records that can't be edited later, such as messages, also pass the content. Other content is then a new record, not a new attempt.
 *   await once((requestKey) => commentService.addComment(type, refId, text, { requestKey }), text)
 */
export function createOnce() {
  let key = randomKey()
  let lastContent: string | undefined
  return async <T>(create: (requestKey: string) => Promise<T>, content?: unknown) => {
    const newContent = JSON.stringify(content)
    if (newContent !== lastContent) key = randomKey()
    lastContent = newContent
    const answer = await create(key)
    key = randomKey()
    return answer
  }
}

/**
 * Like createOnce, for records that can be edited between two attempts. If the first attempt did reach the server, the later changes
 * are saved by `update`.
 *   const store = recordOnce(timesheetService.postWorkLog, timesheetService.updateWorkLog)
 */
export function recordOnce<T extends object>(
  create: (record: T, requestKey: string) => Promise<T>, update: (record: T, before: T) => Promise<T>,
) {
  const once = createOnce()
  let firstContent: string | undefined
  let created: T | undefined
  return async (record: T) => {
    firstContent ??= JSON.stringify(record)
    created ??= await once((requestKey) => create(record, requestKey))
    if (JSON.stringify(record) === firstContent) return created
    return update({ ...created, ...record, id: (created as { id?: unknown }).id }, created)
  }
}

/** Returns a random key. crypto.randomUUID is missing on pages without https, such as those of a server in the local network. */
export const randomKey = () => crypto.getRandomValues(new Uint32Array(4)).join('-')

// Measures how long lists take on the server, and how long other requests wait meanwhile.
import { median, rounded } from './times.js'

/**
 * The guests must come in this order: the first is the neighbour, so owner 0 is labelled with size
 * 1, which is 10,000, and owner 1 with 100,000.
 */
export const sizes = [100, 10_000, 100_000]

export async function timeLists(url, { guests: [neighbour, ...owners], large, crew }) {
  const time = async (guest, path = 'clients', body = undefined) => {
    const headers = { 'Guest-Auth': guest }
    const request = body && { method: 'POST', headers: { ...headers, 'Content-Type': 'application/json' }, body: JSON.stringify(body) }
    const start = performance.now()
    const answer = await fetch(`${url}/vostrand/api/${path}`, request ?? { headers })
    // The body is read before the clock stops, so the time covers the complete answer. An error
    // status throws, since a quick refusal would improve the median.
    await answer.text()
    if (!answer.ok) throw new Error(`The list answers ${answer.status}`)
    return performance.now() - start
  }
  const middle = async (measure) => {
    const times = []
    // The round number goes to the measure, so that a search can ask for another record each time,
    // from client0@ to client14@, rather than repeat one query. The rounds follow one another and
    // don't compete.
    for (let round = 0; round < 15; round++) times.push(await measure(round))
    return rounded(median(times))
  }
  // The first requests of a fresh server are slower than all others.
  for (let round = 0; round < 50; round++) await time(neighbour)
  const table = {}
  for (const [i, owner] of owners.entries()) {
    table[`${sizes[i + 1].toLocaleString('en')} of each kind`] = {
      'first clients': await middle(() => time(owner)),
      'a client': await middle((round) => time(owner, `clients?filter=client${round}@`)),
      'an item': await middle((round) => time(owner, 'product', { search: `board ${round}` })),
      'first estimates': await middle(() => time(owner, 'estimates')),
      'an estimate': await middle((round) => time(owner, `estimates?filter=client ${round}`)),
      'attention list': await middle(() => time(owner, 'focus')),
      'report of a year': await middle(() => time(owner, 'report')),
      'another workspace': await middle(() => time(neighbour)),
      'the same during four searches': await middle(async () => {
        // The four searches are under way when the neighbour asks. They are awaited afterwards,
        // outside the time returned, so that they don't run into the next round.
        const searches = ['a', 'e', 'ottawa', '5550'].map((filter) => time(owner, `clients?filter=${filter}`))
        const waited = await time(neighbour)
        await Promise.all(searches)
        return waited
      }),
    }
  }
  // Days count from now: -3 to 4 makes a span of 7 days for the agenda, 1 to 15 one of 14 days for
  // the availabilities.
  const at = (days) => new Date(Date.now() + days * 24 * 3600_000).toISOString()
  const week = await middle(() => time(large.guest, `agenda?startDate=${at(-3)}&endDate=${at(4)}`))
  const free = await middle(() => time(large.guest, `availabilities?startDate=${at(1)}&endDate=${at(15)}`))
  const detailed = await middle(() => time(large.guest, 'detailedreport'))
  const beside = await middle(async () => {
    const report = time(large.guest, 'detailedreport')
    const waited = await time(neighbour)
    await report
    return waited
  })
  const here = 'latitude=40.7&longitude=-74'
  // The trade runs through services 1 to 8 and then starts over, so round 8 asks for 1 again.
  const directory = {
    first: await middle(() => time(neighbour, `banner?${here}`)),
    last: await middle(() => time(neighbour, `banner?${here}&skip=9900`)),
    found: await middle((round) => time(neighbour, `banner?${here}&filter=business ${round}`)),
    trade: await middle((round) => time(neighbour, `banner?${here}&services=${1 + round % 8}`)),
  }
  const jobs = { boss: await middle(() => time(crew.boss, 'workorders')), helper: await middle(() => time(crew.helper, 'workorders')) }
  return { table, directory, jobs, report: await middle(() => time(large.guest, `projectreport/${large.jobs2000}`)), week, free, detailed, beside }
}

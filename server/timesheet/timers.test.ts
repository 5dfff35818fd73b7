import { expect, onTestFinished, test, vi } from 'vitest'
import type { WorkLog } from '../../model/timesheet'
import { testServer } from '../testServer'

const [minute, hour] = [60_000, 3600_000]
const text = (time: number) => new Date(time).toISOString()

test.each([1, 2, 3, 4, 5, 6, 7, 8])('each minute of work is paid once and on its day, whatever a member presses: %i', async (seed) => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-03-02T08:00:00Z') })
  onTestFinished(() => { vi.useRealTimers() })
  const { api } = await (await testServer({ accessSeconds: 1e6 })).person('ann@example.com')
  const services: unknown[] = [undefined]
  for (const label of ['Plumbing', 'Painting']) services.push((await api('POST customItem', { label, accessRight: 1 })).data.customItemId)
  const logs = async (): Promise<WorkLog[]> => (await api('GET worklog')).data.items
  let last = seed * 7919
  const random = () => (last = (last * 48_271) % 2_147_483_647) / 2_147_483_647
  const anyOf = <T>(choices: T[]) => choices[Math.floor(random() * choices.length)]

  const [worked, paid, pressed] = [[0, 0, 0], [0, 0, 0], [] as string[]]
  for (const day of worked.keys()) {
    const evening = Date.parse('2026-03-02T18:00:00Z') + day * 24 * hour
    // `since` is when the member went on working, `free` when the last work ended.
    let [since, free] = [0, evening - 10 * hour]
    for (let now = free + hour; since || now < evening; now += Math.ceil(random() * 180) * minute) {
      vi.setSystemTime(now)
      // Members who change to another service have several paused timers.
      const timers = (await logs()).filter(({ endDate }) => !endDate)
      const timer = timers.find(({ lastPauseDate }) => !lastPauseDate) ?? anyOf(timers)
      const choice = random()
      const press = (button: string, address: string, fields: object) => {
        pressed.push(`${text(now)} ${button} ${JSON.stringify(fields)}`)
        return api(address, fields)
      }
      const change = (button: string, fields: WorkLog) =>
        press(button, `PUT worklog/${timer!.id}?modified=${Object.keys(fields).join('|')}`, fields)
      const clockIn = (start: number, productMappingId: unknown) => press('Clock-in', 'POST worklog', { startDate: text(start), productMappingId })

      if (!since) {
        // Members can press the button too late, and enter when they began. They may not have paused at all.
        since = [now, free, now - Math.floor((now - free) / 2 / minute) * minute][Math.floor(choice * 3)]
        const pauseDurationSec = (timer?.pauseDurationSec ?? 0) + (since - Date.parse(String(timer?.lastPauseDate))) / 1000
        await (timer && random() < 0.5 ? change('Resume', { pauseDurationSec, lastPauseDate: null }) : clockIn(since, anyOf(services)))
      } else if (choice < 0.3 && now < evening) {
        await clockIn(now, anyOf([undefined, timer!.productMappingId]))
      } else {
        const durationSec = (now - Date.parse(String(timer!.startDate))) / 1000 - (timer!.pauseDurationSec ?? 0)
        await (choice < 0.7 ? change('Pause', { lastPauseDate: text(now) }) : change('Clock-out', { durationSec }))
        worked[day] += (now - since) / 1000
        ;[since, free] = [0, now]
      }
    }
  }
  // The next clock-in ends all timers that are still paused, also if it is for other work.
  const { data: { id: clientId } } = await api('POST client', { name: 'Ada' })
  await api('POST worklog', { startDate: text(Date.now() + 12 * hour), clientId })
  for (const { startDate, durationSec } of await logs()) if (durationSec) paid[new Date(startDate!).getUTCDate() - 2] += durationSec
  expect(paid, pressed.join('\n')).toEqual(worked)
})

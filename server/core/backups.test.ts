import { closeSync, mkdirSync, openSync, readdirSync, utimesSync, writeFileSync, writeSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { dailyBackups } from './backups'
import { openDatabase, sql } from './database'
import { emptyFolder } from './emptyFolder'

const disk = vi.hoisted(() => ({ bavail: 1e9, bsize: 1 }))
vi.mock('node:fs/promises', async (original) => ({ ...await original<object>(), statfs: () => Promise.resolve(disk) }))

test('keeps the last three copies, and copies from before updates for a month; a failed copy replaces none of them', async () => {
  const data = emptyFolder()
  const db = openDatabase(data)
  onTestFinished(db.close)
  db.run(sql`create table part (text text)`)
  for (let i = 0; i < 20; i++) db.run(sql`insert into part values (${'Roof '.repeat(2000)})`)
  db.all(sql`pragma wal_checkpoint(truncate)`)

  const folder = join(data, 'copies')
  mkdirSync(join(folder, 'unfinished'), { recursive: true })
  for (const day of [1, 2, 3, 4]) writeFileSync(join(folder, `2025-01-0${day}.sqlite`), '')
  for (const [update, day] of ['2024-12-01', '2024-12-20'].entries()) {
    const copy = join(data, `before-${update}.sqlite`)
    writeFileSync(copy, '')
    utimesSync(copy, new Date(day), new Date(day))
  }
  const failures = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => {
    failures.mockRestore()
    vi.useRealTimers()
  })
  async function copiesOn(day: string) {
    vi.setSystemTime(day)
    await dailyBackups(db, data)()
    return [readdirSync(folder).map((name) => name.slice(5, 10)), failures.mock.lastCall?.[0]]
  }
  const kept = ['01-03', '01-04', '01-05']
  expect(await copiesOn('2025-01-05')).toEqual([kept, undefined])
  expect(readdirSync(data).filter((name) => name.startsWith('before'))).toEqual(['before-1.sqlite'])

  disk.bavail = 5e8
  expect(await copiesOn('2025-01-06')).toEqual([kept, expect.stringContaining('almost full')])
  disk.bavail = 1e9

  const file = openSync(join(data, 'bildora.sqlite'), 'r+')
  writeSync(file, Buffer.alloc(4096, 'x'), 0, 4096, 5 * 4096)
  closeSync(file)
  // Clears SQLite's cache: it would copy the undamaged page from memory.
  db.all(sql`pragma shrink_memory`)
  expect(await copiesOn('2025-01-07')).toEqual([kept, expect.stringContaining('damaged')])
})

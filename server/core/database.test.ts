import { chmodSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from '@photostructure/sqlite'
import { expect, onTestFinished, test } from 'vitest'
import { openDatabase, sql } from './database'
import { emptyFolder } from './emptyFolder'

test('a change that fails at the end of its statement throws an error, although it has returned a row', () => {
  const db = openDatabase(emptyFolder())
  onTestFinished(db.close)
  db.run(sql`create table part (id integer primary key, whole integer references part deferrable initially deferred)`)
  // A deferred foreign key fails only at the end of the statement, as a full disk does.
  expect(() => db.get(sql`insert into part (whole) values (7) returning id`)).toThrow('FOREIGN KEY')
  expect(db.all(sql`select * from part`)).toEqual([])
})

test('nested transactions can fail separately, and only the owner can read the files', () => {
  const data = emptyFolder()
  writeFileSync(join(data, 'bildora.sqlite'), '')
  chmodSync(join(data, 'bildora.sqlite'), 0o644)
  const db = openDatabase(data)
  onTestFinished(db.close)
  db.run(sql`create table part (id integer primary key)`)
  const add = (id: number) => db.run(sql`insert into part values (${id})`)
  const fail = (work: () => void) => expect(() => db.transaction(() => { work(); throw new Error('No') })).toThrow('No')
  db.transaction(() => { add(1); fail(() => add(2)); add(3) })
  fail(() => db.transaction(() => add(4)))
  expect(db.all(sql`select id from part`)).toEqual([{ id: 1 }, { id: 3 }])
  for (const file of readdirSync(data)) expect([file, statSync(join(data, file)).mode & 0o077]).toEqual([file, 0])
})

test('only one server can use a data folder, and errors name a damaged file', () => {
  const data = emptyFolder()
  const first = openDatabase(data)
  expect(() => openDatabase(data)).toThrow('Another Bildora uses this folder')
  first.close()
  const tool = new DatabaseSync(join(data, 'bildora.sqlite'))
  tool.exec('pragma locking_mode = exclusive; begin exclusive')
  expect(() => openDatabase(data)).toThrow('locked')
  tool.close()
  writeFileSync(join(data, 'bildora.sqlite'), 'No database'.repeat(100))
  expect(() => openDatabase(data)).toThrow(/damaged.*bildora.sqlite/)
})

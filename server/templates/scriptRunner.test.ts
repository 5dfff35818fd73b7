import { expect, test } from 'vitest'
import { HttpError } from '../core/httpError'
import { scriptRunner } from './scriptRunner'

const form = {
  type: 100, name: 'Deck', width: { type: 101, value: 4, visible: true }, wood: { type: 103, value: 2, name: 'Bois' }, depth: { type: 101, name: 'Depth', value: null },
}

/** Allows much time, since threads can start late on a busy machine. */
const patient = scriptRunner({ milliseconds: 15_000 })

test('a script can read answers, change fields of its form and add lines', async () => {
  const script = `
    form.width.visible = false
    form.width.value = nil
    form.wood.name = form.wood.name .. ' é'
    form.wood.help = 'no such field'
    addItem{name = 'Board', quantity = math.ceil(4 / 0.14), price = 9.5, total = 1}
    addItem{name = 'Nails', quantity = 1 / 0, price = {}}`
  expect(await patient('me', script, form)).toEqual({
    form: { width: { visible: false, value: false }, wood: { name: 'Bois é' } },
    items: [{ name: 'Board', quantity: 29, price: 9.5 }, { name: 'Nails' }],
  })
})

const impatient = scriptRunner({ milliseconds: 700 })
const endless = 'while true do end'
test.each([
  ['an error names its line', 'local x\nx.y = 1', 'scriptLine', "2: attempt to index a nil value (local 'x')"],
  ['a question has no answer yet', '\nlocal area = form.width.value * form.depth.value', 'scriptNoAnswer', '2: "Depth"'],
  ['a question without an answer is rounded', 'local depth = math.ceil(form.depth.value)', 'scriptNoAnswer', '1: "Depth"'],
  ['a variable has no value', 'local area = form.width.value * width', 'scriptNoAnswer', '1: "width"'],
  ['a quantity is no number', '\naddItem{quantity = "2,5"}', 'scriptLine', '2: quantity is not a number: 2,5'],
  ['a syntax error names its line', 'x = = 1', 'scriptLine', "1: unexpected symbol near '='"],
  ['access to files and network', 'error(tostring(io or os or package or require or debug or load or loadfile or dofile or form.width.constructor))', 'scriptLine', '1: nil'],
  ['endless', endless, 'scriptTooLong', undefined],
  ['endless after its end', 'setmetatable({}, {__gc = function() while true do end end})', 'scriptTooLong', undefined],
  ['an endless search', '("a"):rep(30):find(("a-"):rep(30) .. "b")', 'scriptTooLong', undefined],
  ['too much memory', 'return ("x"):rep(1e8)', 'scriptTooLarge', undefined],
  ['too many lines', 'while true do addItem{} end', 'scriptLine', '1: too many lines'],
])('an invalid or harmful script ends with an error: %s', async (_, script, key, value) => {
  const run = key === 'scriptTooLong' ? impatient : patient
  const failure = await run('me', script, form).catch((failure) => failure)
  expect(failure).toBeInstanceOf(HttpError)
  expect(failure).toMatchObject({ key, value })
})

test('a user\'s scripts run one after the other, without delaying those of other users', async () => {
  const run = scriptRunner()
  const ended: string[] = []
  const note = (name: string) => () => { ended.push(name) }
  // The threads are started first: that can take longer than the time limit for the endless script.
  await Promise.all(['one', 'two'].map((who) => run(who, '', form)))
  await Promise.all([
    run('one', endless, form).catch(note('first')),
    run('one', '', form).then(note('second')),
    run('two', '', form).then(note('other')),
  ])
  expect(ended).toEqual(['other', 'first', 'second'])
})

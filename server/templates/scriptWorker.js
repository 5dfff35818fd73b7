import { parentPort } from 'node:worker_threads'
import { LuaFactory } from 'wasmoon'

const factory = new LuaFactory()
const megabyte = 2 ** 20
const removed = ['io', 'os', 'package', 'require', 'debug', 'load', 'loadfile', 'dofile', 'print', 'warn', 'collectgarbage']

// Lua code that runs before each script. It returns a function that tells which lines the script has added, and which fields it has changed
// in the form; `false` means that a value was removed. Only plain values are copied, by functions that the script can't replace.
const prelude = `
local added, type, pairs, ipairs, rawget, error, tonumber, tostring = {}, type, pairs, ipairs, rawget, error, tonumber, tostring
local answerFields = { 'visible', 'name', 'text', 'value', 'quantity', 'price' }
local lineFields = { 'name', 'description', 'quantity', 'price', 'unitCategory', 'unit', 'selector' }

local function plain(value)
  local kind = type(value)
  -- Infinite less infinite is no number.
  if kind == 'string' or kind == 'boolean' or (kind == 'number' and value - value == 0) then return value end
end

local function remember(element)
  local before = { fields = {}, children = {} }
  for _, field in ipairs(answerFields) do before.fields[field] = element[field] end
  for name, child in pairs(element) do
    if type(child) == 'table' and child.type then before.children[name] = remember(child) end
  end
  return before
end
local given = remember(form)

local function changes(before, element)
  local changed, any = {}, false
  for _, field in ipairs(answerFields) do
    local value = plain(rawget(element, field))
    if value == nil and field == 'value' and before.fields.value ~= nil then value = false end
    if value ~= nil and value ~= before.fields[field] then changed[field], any = value, true end
  end
  for name, child in pairs(before.children) do
    local now = rawget(element, name)
    local inside = type(now) == 'table' and changes(child, now)
    if inside then changed[name], any = inside, true end
  end
  return any and changed
end

function addItem(item)
  if type(item) ~= 'table' then error('addItem takes a table: addItem{name = "Board", quantity = 2}', 2) end
  if #added == 2000 then error('too many lines', 2) end
  local line = {}
  for _, field in ipairs(lineFields) do line[field] = plain(rawget(item, field)) end
  for _, field in ipairs({ 'quantity', 'price' }) do
    local value = line[field]
    if value ~= nil and not tonumber(value) then error(field .. ' is not a number: ' .. tostring(value), 2) end
  end
  added[#added + 1] = line
end

return function() return { items = added, form = type(form) == 'table' and changes(given, form) or {} } end`

/** Removes null values, which crash the Lua engine. They come from answers that were removed. */
const withoutNulls = (form) => JSON.parse(JSON.stringify(form), (_key, value) => value ?? undefined)

/** Runs a script in a new Lua state. It gets plain tables: through JavaScript objects, it could gain access to this process. */
async function run({ script, form }) {
  const { global } = await factory.createEngine({ enableProxy: false, traceAllocations: true })
  const { lua, address } = global
  const call = (results) => global.assertOk(lua.lua_pcallk(address, 0, results, 0, 0, null))
  try {
    // Reserves stack for nested elements, which the engine doesn't do by itself.
    lua.luaL_checkstack(address, 1000, null)
    for (const name of removed) global.set(name, undefined)
    global.setMemoryMax(32 * megabyte)
    global.set('form', withoutNulls(form))
    global.loadString(prelude)
    call(1)
    global.loadString(script, '=script')
    call(0)
    call(1)
    return global.getValue(-1)
  } catch (failure) {
    // Errors of the script are plain Errors. After any other error the engine may be damaged, so it ends this thread.
    if (failure.constructor !== Error) throw failure
    return { error: failure.message.split('\nstack traceback:')[0] }
  } finally {
    global.close()
  }
}

parentPort.on('message', async (work) => parentPort.postMessage(await run(work)))
// The first run also compiles the engine. That takes several times as long as a usual script, and must not count as its time.
await run({ script: '', form: {} })
parentPort.postMessage('ready')

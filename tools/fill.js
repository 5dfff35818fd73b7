// npm run fill -- 10000: a new account on the running server with as many clients, estimates and appointments, to see every screen full.
import sharp from 'sharp'

const count = Number(process.argv[2] || 1000)
const server = process.env.BILDORA_URL || `http://localhost:${process.env.PORT || 8080}`

// The same seed gives the same data each time.
let seed = 7
const random = () => (seed = seed * 16807 % 2147483647) / 2147483647
const between = (from, to) => from + Math.floor(random() * (to - from + 1))
const one = (list) => list[between(0, list.length - 1)]
const money = (from, to) => Math.round((from + random() * (to - from)) * 20) / 20

const first = 'Ann Tomas Priya Jonas Élodie Marc Ngozi Luis Hannah Omar Clara Piotr Aiko René Sofía Liam Grace Mateo Ingrid Samuel'.split(' ')
const last = 'Lindqvist Okafor Marchetti Roy Tremblay Nair Feld Gagnon Alvarez Kowalski Haddad Bouchard Sato Keller Moreau Bishop Duarte Lavoie'.split(' ')
const streets = 'Alder Street,Harbour Road,Rue des Érables,Mill Lane,Station Road,Chemin du Lac,King Street,Orchard Drive'.split(',')
const cities = [['Ottawa', 'ON', 'K1A 0B1'], ['Laval', 'QC', 'H7A 1A1'], ['Halifax', 'NS', 'B3H 1A1'], ['Montréal', 'QC', 'H2X 1Y4']]
const works = ['Deck and stairs', 'Kitchen renovation', 'Exterior repaint', 'Roof repair', 'Bathroom', 'Fence', 'Basement', 'Gutters']
const pieces = [
  ['Cedar deck board, 8 ft', 18.5], ['Concrete footing', 64], ['Joist hanger', 2.35], ['Paint, exterior, 4 L', 71.99], ['Drywall sheet', 21.4],
  ['Ceramic tile', 4.8], ['Roof shingles, bundle', 46.25], ['Labour', 68], ['Site protection', 120], ['Waste removal', 240], ['Permit', 185],
]

const account = { email: `fill-${Date.now()}@example.com`, password: 'correct horse' }
const headers = { 'Content-Type': 'application/json' }

async function ask(address, body) {
  const [method, path] = address.split(' ')
  const { 'Content-Type': _type, ...identity } = headers
  const isForm = body instanceof URLSearchParams || body instanceof FormData
  const answer = await fetch(`${server}/vostrand/${path}`, {
    method, headers: isForm ? identity : headers, body: isForm ? body : JSON.stringify(body),
  })
  const text = await answer.text()
  if (!answer.ok) throw new Error(`${address}: ${answer.status} ${text}`)
  return text && JSON.parse(text)
}

/** Calls `make` as often as `number` says, eight times in parallel. */
async function many(name, number, make) {
  const done = []
  let next = 0
  const work = async () => {
    while (next < number) {
      const place = next++
      done[place] = await make(place)
    }
  }
  await Promise.all(Array.from({ length: 8 }, work))
  console.log(`${number} ${name}`)
  return done
}

async function signUp() {
  const { email, password } = account
  await ask('POST api/Account/Register', { Email: email, Password: password, ConfirmPassword: password })
  const form = new URLSearchParams({ grant_type: 'password', username: email, password })
  const { access_token } = await ask('POST Token', form)
  headers.Authorization = `Bearer ${access_token}`
}

const business = () => Promise.all([
  ask('PUT api/showroomsettings', {
    name: 'Lindqvist & Sons', tel1: '613 555-0142', email: 'office@example.com', addressLine1: '12 Harbour Road', city: 'Ottawa', state: 'ON',
  }),
  ask('PUT api/tax', { markup: 12, details: [{ enable: true, name: 'HST', rate: 13 }] }),
])

const clients = () => many('clients', count, () => {
  const name = `${one(first)} ${one(last)}`
  const [city, state, zipCode] = one(cities)
  return ask('POST api/client', {
    name, email: `${name.normalize('NFD').replace(/[^a-z]+/gi, '.').toLowerCase()}@example.com`, tel1: `613 555-01${between(10, 99)}`,
    addressLine1: `${between(1, 990)} ${one(streets)}`, city, state, zipCode, country: 'CA',
  })
})

/** Creates the items of the catalogue: numbered variants of each piece. */
const items = () => many('items', count, (place) => {
  const [label, price] = pieces[place % pieces.length]
  const number = Math.floor(place / pieces.length)
  return ask('POST api/customItem', {
    label: number ? `${label}, no. ${number}` : label, accessRight: 1, customItemPrice: price, unitQuantity: 1, typeId: label === 'Labour' ? 1 : 0,
    ...label === 'Labour' && { itemUnitDuo: 'time-h', itemDefaultUnitDuo: 'time-h' },
    ...label.endsWith('8 ft') && { unitQuantity: 8, itemUnitDuo: 'length-ft', itemDefaultUnitDuo: 'length-ft' },
  })
})

const lines = () => Array.from({ length: between(2, 12) }, () => {
  const [customName, price] = one(pieces)
  const quantity = between(1, 40)
  return { typeId: 1, customName, inputQuantity: quantity, customQuantity: quantity, customPrice: money(price * 0.9, price * 1.2) }
})
const documents = (name, number, project, people) => many(name, number, () => ask('POST api/project', {
  ...project, clientId: one(people).id, customType: one(works), name: project.isTask ? one(works) : undefined, items: lines(),
}))

/** Sends a fifth of the documents, and accepts a third of those. */
const sent = (documents) => many('of them sent', Math.ceil(documents.length / 5), async (place) => {
  const { id } = documents[place * 3 % documents.length]
  await ask('POST api/share', { id, action: 1 })
  if (place % 3 === 0) await ask(`PUT api/project/${id}?modified=status`, { status: 2 })
})

/** Uploads photos that differ in colour and number. Half of them belong to estimates. */
const photos = (estimates) => many('photos', Math.min(count, 2000), async (place) => {
  const scene = `<svg width="1600" height="1200"><rect width="1600" height="1200" fill="hsl(${between(0, 359)} 40% 45%)"/>
    <path d="M0 1200 800 ${between(300, 700)} 1600 1200z" fill="#20343d"/><text x="90" y="260" font-size="200" fill="#fff">${place + 1}</text></svg>`
  const form = new FormData()
  form.append('file', new Blob([await sharp(Buffer.from(scene)).jpeg().toBuffer()]), `photo ${place + 1}.jpg`)
  return ask(`POST api/upload/${place % 2 ? `project?parentId=${one(estimates).id}&` : 'photo?'}convert=1`, form)
})

const day = 86_400_000
/** Returns a time between two years ago and `last` days from now. */
const someDay = (last = 180) =>
  new Date(Math.floor(Date.now() / day + between(-730, last)) * day + between(12, 21) * 3_600_000).toISOString()

const days = async (people) => {
  // Sixty appointments are today, all at once.
  const today = new Date(Math.floor(Date.now() / day) * day + 15 * 3_600_000).toISOString()
  await many('appointments', count, (place) => ask('POST api/agenda', {
    title: one(works), startDate: place < 60 ? today : someDay(), durationSec: between(1, 8) * 1800,
    clientId: one(people).id, status: between(1, 5),
  }))
  await many('work logs', count, () => ask('POST api/worklog', {
    startDate: someDay(0), durationSec: between(2, 32) * 900, pauseDurationSec: between(0, 2) * 900,
    clientId: one(people).id, rate: 32, serviceRate: 85,
  }))
  await many('mileages', Math.ceil(count / 5), () =>
    ask('POST api/mileage', { date: someDay(0), distance: between(3, 90), rate: 0.7, clientId: one(people).id }))
}

const books = async (people) => {
  const accounts = await many('money accounts', 2, (place) =>
    ask('POST api/transactionaccounts', { name: ['Main account', 'Company card'][place], openingBalance: 5000 }))
  const categories = await many('categories', 3, (place) =>
    ask('POST api/expensecategories', { name: ['Materials', 'Fuel', 'Equipment'][place] }))
  await many('expenses', count * 2, () => ask('POST api/expense', {
    name: one(pieces)[0], date: someDay(0), value: money(5, 900), paymentType: one(['cash', 'credit', 'check']), validated: between(0, 9) > 0,
    accountId: one(accounts).id, expenseCategoryId: one(categories).id, clientId: one(people).id,
  }))
}

/** Simulates phones that record their position each minute, on daily drives to four clients. */
const trips = () => many('phones on the road', 4, async (place) => {
  const deviceName = `phone ${place + 1}`
  for (let days = Math.ceil(count / 40); days; days--) {
    const start = Math.floor(Date.now() / day - days) * day + 13 * 3_600_000
    let [north, east] = [45.4, -75.7]
    for (let visit = 0; visit < 4; visit++) {
      const [up, right] = [between(-9, 9) / 1000, between(5, 9) / 1000 * (visit < 2 ? 1 : -1)]
      for (let minute = 0; minute < 25; minute++) {
        if (minute >= 10) [north, east] = [north + up, east + right]
        const dateTime = new Date(start + (visit * 25 + minute) * 60_000).toISOString()
        await ask('POST api/location', { latitude: north, longitude: east, dateTime, deviceName })
      }
    }
  }
})

// New kinds of records are added here.
await signUp()
await business()
await items()
const people = await clients()
const estimates = await documents('estimates', count, { typeId: 0 }, people)
await photos(estimates)
await sent(estimates)
await documents('invoices', Math.ceil(count / 5), { typeId: 1, isInvoice: true }, people)
await documents('jobs', Math.ceil(count / 10), { typeId: 2, isTask: true }, people)
await days(people)
await books(people)
await trips()
console.log(`Sign in at ${server} as ${account.email} with the password "${account.password}"`)

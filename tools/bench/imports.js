// Measures how long another business waits at most while 10,000 items are imported from a spreadsheet.
const guest = async (url) => ({ 'Guest-Auth': await (await fetch(`${url}/vostrand/api/guest`)).json() })
const [name, price, desc] = [1, 2, 3]

export async function timeImport(url) {
  const [owner, neighbour] = [await guest(url), await guest(url)]
  const ask = async (headers, path, options) => {
    const answer = await fetch(`${url}/vostrand/api/${path}`, { ...options, headers: { ...headers, ...options?.headers } })
    if (!answer.ok) throw new Error(`${path} answers ${answer.status}`)
    return answer.text()
  }
  // Semicolons separate the fields because the prices contain a comma, as in Board 7;7,50;Planed
  // on four sides.
  const lines = Array.from({ length: 10_000 }, (_, number) => `Board ${number};${number},50;Planed on four sides`)
  const form = new FormData()
  form.append('file', new Blob([['Name;Price;Description', ...lines].join('\n')]), 'items.csv')
  const { id } = JSON.parse(await ask(owner, 'upload/productlist?preview=1', { method: 'POST', body: form }))

  let isOver = false
  const start = performance.now()
  // The index in this array is the column's place in the spreadsheet, so the order must match its
  // header: price gets pos 1 and type 2.
  const body = { importType: 'productlist', accessRight: 1, sep: ',', header: true, cols: [name, price, desc].map((type, pos) => ({ pos, type })) }
  // Not awaited yet, so that the neighbour can ask meanwhile. The flag is set on failure too,
  // which ends the loop below.
  const importing = ask(owner, `import/${id}`, { method: 'POST', body: JSON.stringify(body), headers: { 'Content-Type': 'application/json' } })
    .finally(() => { isOver = true })
  const waited = []
  // The flag can't be set before the first check, so there is at least one time for the maximum.
  while (!isOver) {
    const begun = performance.now()
    await ask(neighbour, 'clients')
    waited.push(performance.now() - begun)
  }
  await importing
  return { seconds: (performance.now() - start) / 1000, waited: Math.round(Math.max(...waited)) }
}

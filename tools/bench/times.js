// Functions shared by all measurements of npm run bench.

export const median = (values) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]
export const rounded = (value) => Math.round(value * 10) / 10

/** Opens a page as this guest, on a computer that is `slower` times slower. */
export async function openTab(browser, address, { guest, slower = 1 } = {}) {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await page.addInitScript((id) => { localStorage['ls.Guest-Auth'] ??= JSON.stringify(id) }, guest ?? null)
  await page.goto(address)
  if (slower > 1) await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: slower })
  return page
}

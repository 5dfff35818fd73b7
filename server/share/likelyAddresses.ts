const common = [
  'gmail.com', 'yahoo.com', 'yahoo.ca', 'yahoo.fr', 'hotmail.com', 'hotmail.ca', 'hotmail.fr', 'outlook.com', 'live.com', 'live.ca', 'icloud.com',
  'me.com', 'aol.com', 'msn.com', 'videotron.ca', 'sympatico.ca', 'bell.net', 'rogers.com', 'shaw.ca', 'telus.net', 'comcast.net', 'verizon.net', 'att.net',
]

/** Suggests corrections for an email address: for ann@gmial.com, the same name at well-known domains that differ by one typing error. */
export function likelyAddresses(address: string) {
  const [name, domain = ''] = address.trim().toLowerCase().split('@')
  if (common.includes(domain)) return []
  return common.filter((known) => isOneSlip(domain, known)).map((known) => `${name}@${known}`)
}

/** Tells whether one character is missing, wrong or too many, or two neighbours are swapped. */
function isOneSlip(typed: string, meant: string) {
  let start = 0
  while (start < typed.length && typed[start] === meant[start]) start++
  const [a, b] = [typed.slice(start), meant.slice(start)]
  return a.slice(1) === b || a === b.slice(1) || a.slice(1) === b.slice(1) || (a[0] === b[1] && a[1] === b[0] && a.slice(2) === b.slice(2))
}

const euroArea = ['AT', 'BE', 'CY', 'DE', 'EE', 'ES', 'FI', 'FR', 'GR', 'HR', 'IE', 'IT', 'LT', 'LU', 'LV', 'MT', 'NL', 'PT', 'SI', 'SK']
const keys: Record<string, string> = {
  US: 'us', CA: 'canada', AU: 'australia', GB: 'uk', ...Object.fromEntries(euroArea.map((code) => [code, 'europe'])),
}

/** Converts a country such as "United States" or "US" to the key for currency and distances: us, canada, australia, europe or uk. */
export function countryKey(country: string) {
  if (keys[country]) return keys[country]
  const languages = ['en', 'fr', 'es'].map((language) => new Intl.DisplayNames(language, { type: 'region' }))
  const code = Object.keys(keys).find((code) => languages.some((names) => names.of(code) === country))
  return code ? keys[code] : country
}

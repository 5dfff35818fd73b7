/** Makes the first letter a capital: French and Spanish write days, months and currencies in lower case. */
export const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

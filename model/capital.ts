/** A text as it begins a heading: French and Spanish write days, months and currencies small. */
export const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

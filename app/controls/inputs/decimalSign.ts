/** What parts the decimals where this device is at home: its number keys may have a comma and no point. */
export const decimalSign = (1.5).toLocaleString().charAt(1)

/** A typed or pasted text with the point of our numbers: 1,5 is 1.5 where a comma parts the decimals; 1,234.5 stays. */
export const withPoint = (text: string) =>
  (decimalSign === ',' ? text.replace(/[\d.,]+/g, (number) => (number.includes('.') ? number : number.replace(',', '.'))) : text)

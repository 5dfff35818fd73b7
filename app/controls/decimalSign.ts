/** What parts the decimals where this device is at home: its number keys may have a comma and no point. */
export const decimalSign = (1.5).toLocaleString().charAt(1)

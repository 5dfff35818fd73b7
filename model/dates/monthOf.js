const months = ['jan|ene', 'feb|f[eé]v', 'mar', 'apr|avr|abr', 'may|mai', 'jun|juin', 'jul|juil', 'aug|ao[uû]|ago', 'sep', 'oct', 'nov', 'dec|d[eé]c|dic']

/** Returns the number of a month, from 1 to 12, by its full or short name in English, French or Spanish; 0 for other words. */
export const monthOf = (/** @type {string} */ name) => months.findIndex((start) => new RegExp(`^(${start})`, 'i').test(name)) + 1

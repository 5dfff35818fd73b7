const months = ['jan|ene', 'feb|f[eé]v', 'mar', 'apr|avr|abr', 'may|mai', 'jun|juin', 'jul|juil', 'aug|ao[uû]|ago', 'sep', 'oct', 'nov', 'dec|d[eé]c|dic']

/** The number of a month by its name, also a shortened one, in three languages; 0 for other words. */
export const monthOf = (/** @type {string} */ name) => months.findIndex((start) => new RegExp(`^(${start})`, 'i').test(name)) + 1

/** Text as people compare it: without case and accents, and with the keyboard's ' where phones write ’. */
export const plain = (text: unknown) => String(text ?? '').normalize('NFD').replace(/\p{M}/gu, '').replace(/[‘’]/g, '\'').toLowerCase()

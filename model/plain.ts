/** Text as people compare it: without case and accents. */
export const plain = (text: unknown) => String(text ?? '').normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

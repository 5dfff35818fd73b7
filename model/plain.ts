/** Prepares a text for comparing: lower case, without accents, and with the keyboard's ' for the ’ of phones. */
export const plain = (text: unknown) => String(text ?? '').normalize('NFD').replace(/\p{M}/gu, '').replace(/[‘’]/g, '\'').toLowerCase()

import { res } from '../../core/texts/texts'

/** Returns the name of a linked record, or a text for an empty name. Returns `none` without a record, or if the user may not see it. */
export const nameOf = (name: string | null | undefined, none: string) => (name === undefined ? none : name || res('NO.NAMES'))

const maxLength = 15

/** The latest calculations, newest first; stored as one text. */
export const calcHistory = {
  push: (history: string[], entry: string) => (!entry || entry === history[0] ? history : [entry, ...history].slice(0, maxLength)),
  serialize: (history: string[]) => history.join('\t'),
  deserialize: (text?: string | null) => (text ? text.split('\t') : []),
}

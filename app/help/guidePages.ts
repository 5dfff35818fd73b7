import pages from './guide/tableofcontents.json'

/** A page of the manual, in the order in which one reads them. Other programs read the same file. */
export interface GuidePage {
  /** The group that it belongs to. */
  section: string
  /** Its address below /help/guide, and its file below ./guide. */
  url: string
  title: string
  /** What it answers. */
  aidesc?: string[]
}

const place = (url: string) => pages.findIndex((page) => page.url === url)

export const helpTableOfContents = {
  guide: pages as GuidePage[],
  pageToUrl: (...names: (string | undefined)[]) => names.filter(Boolean).join('/'),
  pageUrlToNavUrl: (url: string) => `help/guide/${url}`,
  getTitle: (url: string) => pages[place(url)]?.title,
  getPrev: (url: string): GuidePage | undefined => pages[place(url) - 1],
  getNext: (url: string): GuidePage | undefined => (place(url) < 0 ? undefined : pages[place(url) + 1]),
  /** Each group with its pages. */
  sections: () => Array.from(new Set(pages.map(({ section }) => section)), (name) =>
    ({ name, pages: (pages as GuidePage[]).filter(({ section }) => section === name) })),
}

import pages from './guide/tableofcontents.json'

/** A page of the manual, in reading order. Other programs read the same file. */
export interface GuidePage {
  /** The group of the page in the table of contents. */
  section: string
  /** Address of the page below /help/guide, and name of its file below ./guide. */
  url: string
  title: string
  /** What the page explains, in a few words. */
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
  /** Returns each group with its pages. */
  sections: () => Array.from(new Set(pages.map(({ section }) => section)), (name) =>
    ({ name, pages: (pages as GuidePage[]).filter(({ section }) => section === name) })),
}

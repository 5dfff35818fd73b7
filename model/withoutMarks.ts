/** Removes Markdown from a text, for mails, titles and short lists. Stars between digits stay, as in 36*60. */
export const withoutMarks = (text?: string | null) => (text ?? '')
  // The lines around code blocks
  .replace(/^```.*\n?/gm, '')
  // Headings and quotes
  .replace(/^ {0,3}(#{1,6}|>) +/gm, '')
  // Links and pictures: [the plan](https://example.com) becomes "the plan (https://example.com)"
  .replace(/!?\[([^\]\n]+)\]\(([^)\s]+)\)/g, (_, words, address) => (words === address ? address : `${words} (${address})`))
  // Bold, italic, crossed out, code
  .replace(/(?<![\p{L}\p{N}\\*_~`])(\*{1,3}|_{1,3}|~~|`)(?=\S)([^\n]*?[^\s\\])\1(?![\p{L}\p{N}])/gu, '$2')
  // Escaped characters: \* becomes *
  .replace(/\\([\\*_~`#[\]()>])/g, '$1')

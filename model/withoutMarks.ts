/** What somebody wrote with Markdown, as words alone: for mails, titles and short lists. Stars between figures stay, as in 36*60. */
export const withoutMarks = (text?: string | null) => (text ?? '')
  .replace(/^```.*\n?/gm, '')
  .replace(/^ {0,3}(#{1,6}|>) +/gm, '')
  .replace(/!?\[([^\]\n]+)\]\(([^)\s]+)\)/g, (_, words, address) => (words === address ? address : `${words} (${address})`))
  .replace(/(?<![\p{L}\p{N}\\*_~`])(\*{1,3}|_{1,3}|~~|`)(?=\S)([^\n]*?[^\s\\])\1(?![\p{L}\p{N}])/gu, '$2')
  .replace(/\\([\\*_~`#[\]()>])/g, '$1')

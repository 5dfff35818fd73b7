/** What index.html sets before any script of the application runs. */
interface Window {
  /** Development and test builds. */
  DEBUG: boolean
  TEST: boolean
  /** The texts, asked for early. */
  firstTexts?: { language: string, texts: Promise<Record<string, string>> }
  /** What was taken out of the address, so that no log sees it. */
  takenFromAddress?: Record<string, string>
}

/** What index.html sets before any script of the application runs. */
interface Window {
  /** Development and test builds. */
  DEBUG: boolean
  TEST: boolean
  /** The texts of the frame around every screen, asked for early; `holdScreen` says that those of the screen are among them. */
  firstTexts?: { language: string, texts: Promise<Record<string, string>>, holdScreen?: boolean }
  /** What a client's document is asked for early, by its address. */
  firstAnswers?: Record<string, Promise<Response>>
  /** What was taken out of the address, so that no log sees it. */
  takenFromAddress?: Record<string, string>
}

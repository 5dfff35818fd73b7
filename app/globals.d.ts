/** Globals that index.html sets before the application's scripts run. */
interface Window {
  /** True in development and test builds. */
  DEBUG: boolean
  TEST: boolean
  /** Early request for the texts of app bar and menu. With `holdScreen`, it also returns the texts of the first screen. */
  firstTexts?: { language: string, texts: Promise<Record<string, string>>, holdScreen?: boolean }
  /** Early requests for the document that a client opens, by URL. */
  firstAnswers?: Record<string, Promise<Response>>
  /** Parameters removed from the address, such as `password`, so that they appear in no log. */
  takenFromAddress?: Record<string, string>
}

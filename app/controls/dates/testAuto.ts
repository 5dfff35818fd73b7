declare global {
  /** What automated tests hand to the page. */
  interface TestAuto { datePicker?: Date }
  interface Window { testAuto?: TestAuto }
}

/** The date that a test wants the next picker to open with; it counts once. */
export function takeTestDate() {
  const date = window.testAuto?.datePicker
  delete window.testAuto?.datePicker
  return date
}

declare global {
  /** Values that automated tests pass to the page. */
  interface TestAuto { datePicker?: Date }
  interface Window { testAuto?: TestAuto }
}

/** Returns the date with which a test wants the next picker to open, and removes it. */
export function takeTestDate() {
  const date = window.testAuto?.datePicker
  delete window.testAuto?.datePicker
  return date
}

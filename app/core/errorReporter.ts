export function reportException(failure: unknown) {
  console.error(failure)
}
export const errorReporter = {
  errorMsg: (text: string) => console.log('Error reporting: ', text),
  warnMsg: (text: string) => console.log('Warning reporting: ', text),
  infoMsg: (text: string) => console.log('Info reporting: ', text),
}

const local = String.raw`[^<>()[\]\\.,;:\s@"]+(\.[^<>()[\]\\.,;:\s@"]+)*|"[^"\\\r\n]+"`
const domain = String.raw`\[\d{1,3}(\.\d{1,3}){3}\]|([a-z\d-]+\.)+[a-z]{2,}`
const address = new RegExp(`^(${local})@(${domain})$`)

export const emailValidator = {
  isValid: (text: unknown) => address.test(String(text ?? '').toLowerCase().trim()),
  /** Returns whether the text is a list of addresses, separated by commas or semicolons. An empty list is valid. */
  isValidMultiple: (text?: string | null) => !text || text.split(/[;,]+/).every(emailValidator.isValid),
}

/** Removes the names that mail programs copy with addresses: "Zoe Burke <zoe@example.com>" becomes "zoe@example.com". */
export const bareAddresses = (text?: string | null) => text?.replace(/(^|[;,]\s*)[^<>;@]*<([^<>\s]+@[^<>\s]+)>/g, '$1$2')

const local = String.raw`[^<>()[\]\\.,;:\s@"]+(\.[^<>()[\]\\.,;:\s@"]+)*|"[^"\\\r\n]+"`
const domain = String.raw`\[\d{1,3}(\.\d{1,3}){3}\]|([a-z\d-]+\.)+[a-z]{2,}`
const address = new RegExp(`^(${local})@(${domain})$`)

export const emailValidator = {
  isValid: (text: unknown) => address.test(String(text ?? '').toLowerCase().trim()),
  /** Addresses parted by commas or semicolons; none is fine too. */
  isValidMultiple: (text?: string | null) => !text || text.split(/[;,]+/).every(emailValidator.isValid),
}

/** What mail programs copy, "Zoe Burke <zoe@example.com>", as the addresses alone. */
export const bareAddresses = (text?: string | null) => text?.replace(/(^|[;,]\s*)[^<>;@]*<([^<>\s]+@[^<>\s]+)>/g, '$1$2')

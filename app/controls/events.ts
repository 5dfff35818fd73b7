/** A contact person of a client. */
export interface Contact { name?: string | null, email?: string | null }

interface ContactsRequest {
  parentClientId: number | string
  /** Shows a checkbox for each contact. */
  showCheckbox?: boolean
  readOnly?: boolean
  /** Called with the ticked contacts when the dialog closes. */
  close?: (ticked: Contact[]) => void
}

declare module '../core/events' {
  interface Events {
    /** Searches for templates. */
    'search': { search: string }
    /** Lets the user choose their location. */
    'sel-location': void
    /** Opens the contacts of a client. */
    'show-contacts': ContactsRequest
  }
}

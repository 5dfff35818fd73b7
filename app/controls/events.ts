/** Somebody who is reached at a client. */
export interface Contact { name?: string | null, email?: string | null }

interface ContactsRequest {
  parentClientId: number | string
  /** The contacts can be ticked. */
  showCheckbox?: boolean
  readOnly?: boolean
  /** Gets those that are ticked when the dialog closes. */
  close?: (ticked: Contact[]) => void
}

declare module '../core/events' {
  interface Events {
    /** Looks for templates. */
    'search': { search: string }
    /** Opens the choice of the user's location. */
    'sel-location': void
    /** Opens the contacts of a client. */
    'show-contacts': ContactsRequest
  }
}

import type { Client } from '../../model/client'

/** The chosen client and property; empty records mean "none". */
export interface ClientChoice { client: Client, property?: Client }

export interface SelectClientOptions {
  /** The currently chosen client and property. */
  client?: Client
  property?: Client
  /** The tab shown first: the fields of the client, or the search. */
  defaultTab?: 'new-client' | 'find-client'
  /** The user can choose a client, but not edit one. */
  readOnly?: boolean
  includePropertySelection?: boolean
  hideClearSelection?: boolean
  /** Shows the client's documents, and tabs with notes and hours. */
  showHistory?: boolean
  showClientTabs?: boolean
  /** Offers to invoice the client's hours. */
  invoicesWork?: boolean
}

declare module '../core/events' {
  interface Events {
    /** Sent by question('select-client', ...), which returns the answer. */
    'select-client': SelectClientOptions & { answer: (choice?: ClientChoice) => void }
  }
}

import type { Client } from '../../model/client'

/** A client and one of their properties; empty records for "none". */
export interface ClientChoice { client: Client, property?: Client }

export interface SelectClientOptions {
  /** Those that are chosen now. */
  client?: Client
  property?: Client
  /** The tab in front: the fields of the client, or the search. */
  defaultTab?: 'new-client' | 'find-client'
  /** Only lets choose. */
  readOnly?: boolean
  includePropertySelection?: boolean
  hideClearSelection?: boolean
  /** The client's documents, and the private notes about them. */
  showHistory?: boolean
  showClientTabs?: boolean
  /** An invoice can be made of their hours. */
  invoicesWork?: boolean
}

declare module '../core/events' {
  interface Events {
    /** Asked by `question`. */
    'select-client': SelectClientOptions & { answer: (choice?: ClientChoice) => void }
  }
}

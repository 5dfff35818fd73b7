import type { Clients } from '../clientStore'
import type { Documents } from '../documentStore'
import type { RunScript } from '../forms/scriptRunner'
import type { Items } from '../itemStore'
import type { Uploads } from '../uploadStore'
import type { Frame } from './frame'

/** What every room is given: the frame, and the records that many rooms work with. */
export interface House extends Frame {
  /** The pictures and files of all records. */
  uploads: Uploads
  clients: Clients
  documents: Documents
  items: Items
  /** Runs the script of a template. */
  runScript: RunScript
}

/** A feature of the server: its records and its routes. */
export type Room = (house: House) => void

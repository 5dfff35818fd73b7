/** A chain of stores or a business, as the public directory lists it. */
export interface Banner {
  id: number
  /** The business's own page. */
  showroomId?: number | null
  name: string
  logoId?: string | number | null
  city?: string | null
  state?: string | null
  /** In kilometres, from the place of the search. */
  distance?: number | null
  /** The names of the trades, one per line. */
  services?: string
}

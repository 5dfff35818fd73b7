/** A chain of stores or a business, as the public directory lists it. */
export interface Banner {
  id: number
  /** The page of a business. */
  showroomId?: number | null
  name: string
  logoId?: string | number | null
  city?: string | null
  state?: string | null
  /** In kilometres, from where the search stands. */
  distance?: number | null
  /** The names of its trades, one a line. */
  services?: string
}

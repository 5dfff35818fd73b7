export interface Point { lat: number, lng: number }

/** A point with a name. */
export interface MapLocation extends Point {
  /** Such as "Chicago, Illinois", or the coordinates. */
  locationName?: string
  country?: string | null
}

/** The visible part of a map. */
export interface Region { northEast: Point, southWest: Point, zoom: number }

export interface MapMarker extends Point {
  /** The name of the mark for screen readers. */
  name: string
  /** A visible text below the mark. */
  label?: string
  /** The address of a picture that replaces the pin. */
  picture?: string
  /** The colour of a disc that replaces the pin. `sign` is the text in the disc, such as a number; without it, the disc is small. */
  color?: string
  sign?: string | number
  /** Shows only the label, directly on the point. */
  bare?: boolean
  press?: () => void
  /** Shows the mark in green, above all others. */
  front?: boolean
}

/** A line through several points, with an optional arrow at its end. */
export interface MapLine { points: Point[], color?: string, arrow?: boolean }

/** The functions by which a screen moves its map. MapView passes them with the event `ready`. */
export interface GeoMap {
  show: (center: Point, zoom?: number) => void
  /** Shows all points, zoomed in to `maxZoom` at most. Default: 16, a few streets. */
  fit: (points: Point[], maxZoom?: number) => void
}

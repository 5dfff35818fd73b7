export interface Point { lat: number, lng: number }

/** A place with the name that people give it. */
export interface MapLocation extends Point {
  /** Such as Chicago, Illinois; or its coordinates. */
  locationName?: string
  country?: string | null
}

/** The part of the world that a map shows. */
export interface Region { northEast: Point, southWest: Point, zoom: number }

export interface MapMarker extends Point {
  /** What it marks, for who can't see the map; its button where it can be pressed. */
  name: string
  /** Stands below it for everybody. */
  label?: string
  /** The address of a picture in place of the pin. */
  picture?: string
  /** A disc in this colour in place of the pin; a small one without a sign in it, such as its number. */
  color?: string
  sign?: string | number
  /** The label alone, which stands on the point. */
  bare?: boolean
  press?: () => void
  /** Before all others, in green. */
  front?: boolean
}

/** A way from point to point, with an arrow where it ends. */
export interface MapLine { points: Point[], color?: string, arrow?: boolean }

/** A map on the page, as its screen moves it: given by the event `ready` of MapView. */
export interface GeoMap {
  show: (center: Point, zoom?: number) => void
  /** Shows all points, no nearer than `maxZoom`, 16: some streets. */
  fit: (points: Point[], maxZoom?: number) => void
}

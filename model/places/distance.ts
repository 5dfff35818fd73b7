export interface Position { latitude: number, longitude: number }

/** Diameter of the earth. */
const earthInMiles = 7917.6
const radians = (degrees: number) => degrees * Math.PI / 180
const degrees = (angle: number) => angle * 180 / Math.PI

/** Returns the distance between two places in a straight line. */
export function distanceMiles(a: Position, b: Position) {
  const [from, to] = [radians(a.latitude), radians(b.latitude)]
  const [north, east] = [to - from, radians(b.longitude - a.longitude)]
  const part = Math.sin(north / 2) ** 2 + Math.cos(from) * Math.cos(to) * Math.sin(east / 2) ** 2
  return earthInMiles * Math.asin(Math.min(1, Math.sqrt(part)))
}

/** Returns the middle of some places, also across the date line. */
export function getCentralGeoCoordinate(points: Position[]): Position | undefined {
  if (points.length < 2) return points[0]
  const vectors = points.map(({ latitude, longitude }) => {
    const [up, round] = [radians(latitude), radians(longitude)]
    return [Math.cos(up) * Math.cos(round), Math.cos(up) * Math.sin(round), Math.sin(up)]
  })
  const [x, y, z] = [0, 1, 2].map((axis) => vectors.reduce((sum, vector) => sum + vector[axis], 0) / vectors.length)
  return { latitude: degrees(Math.atan2(z, Math.hypot(x, y))), longitude: degrees(Math.atan2(y, x)) }
}

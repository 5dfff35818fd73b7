/**
 * Returns the SVG paths of a ring chart, clockwise from the top: one per value, undefined for 0. If all are 0, the first is the whole ring.
 */
export function ringPaths(values: number[]) {
  const total = values.reduce((sum, value) => sum + value, 0)
  const counted = total ? values : values.map((_, index) => (index ? 0 : 1))
  let from = 0
  return counted.map((value) => {
    if (!value) return undefined
    const part = value / (total || 1)
    const path = slice(from, from + part)
    from += part
    return path
  })
}

const [outer, inner] = [47, 28]
const circle = (radius: number) => `M50 ${50 - radius}a${radius} ${radius} 0 1 1-.01 0z`
const point = (turn: number, radius: number) =>
  [50 + radius * Math.sin(turn * 2 * Math.PI), 50 - radius * Math.cos(turn * 2 * Math.PI)].map((value) => value.toFixed(1)).join(' ')

function slice(from: number, to: number) {
  if (to - from > 0.999) return circle(outer) + circle(inner)
  const isLong = to - from > 0.5 ? 1 : 0
  return `M${point(from, outer)}A${outer} ${outer} 0 ${isLong} 1 ${point(to, outer)}L${point(to, inner)}A${inner} ${inner} 0 ${isLong} 0 ${point(from, inner)}z`
}

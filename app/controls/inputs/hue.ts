/** Returns the hue in degrees, and saturation and lightness from 0 to 1, of a colour such as "#388e3c". */
export function toHsl(colour: string) {
  const [red, green, blue] = [1, 3, 5].map((at) => parseInt(colour.slice(at, at + 2), 16) / 255)
  const max = Math.max(red, green, blue)
  const range = max - Math.min(red, green, blue)
  const lightness = max - range / 2
  // Greys have no hue, and the divisions below would be by zero.
  if (!range) return { hue: 0, saturation: 0, lightness }
  // Counts in sixths of the circle from the strongest part: #388e3c has the most green, so 2 + (60
  // - 56) / 86 = 2.05, about 123 degrees.
  const sixth = max === red ? (green - blue) / range : max === green ? 2 + (blue - red) / range : 4 + (red - green) / range
  // Adding 360 keeps the hue positive: #a4005c gives -34, which becomes 326.
  return { hue: (sixth * 60 + 360) % 360, saturation: range / (1 - Math.abs(2 * lightness - 1)), lightness }
}

export function toHex(hue: number, saturation: number, lightness: number) {
  // Half the distance between the strongest and the weakest part, which lie equally far from the
  // lightness.
  const reach = saturation * Math.min(lightness, 1 - lightness)
  return `#${[0, 8, 4].map((shift) => {
    const sector = (shift + hue / 30) % 12
    const part = lightness - reach * Math.max(-1, Math.min(sector - 3, 9 - sector, 1))
    return Math.round(part * 255).toString(16).padStart(2, '0')
  }).join('')}`
}

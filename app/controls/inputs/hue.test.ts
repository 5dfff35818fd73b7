/*
 * Checks that toHsl() and toHex() reverse each other exactly, also for white and black, which have
 * no hue.
 */
import { expect, test } from 'vitest'
import { toHex, toHsl } from './hue'

test.each(['#388e3c', '#ff7f00', '#1e66a8', '#a4005c', '#ffffff', '#000000'])('converting %s to hue, saturation and lightness and back returns the same colour', (colour) => {
  const { hue, saturation, lightness } = toHsl(colour)
  expect(toHex(hue, saturation, lightness)).toBe(colour)
})

test('a changed hue keeps saturation and lightness', () => {
  const { saturation, lightness } = toHsl('#388e3c')
  // The highest and lowest parts, 8e and 38, remain; red now has the highest.
  expect(toHex(0, saturation, lightness)).toBe('#8e3838')
})

/**
 * Factors between units. Quantities are kept in base units: metre, square metre, cubic metre, gram, second.
 * The factors are rounded figures, so a value converted there and back may differ in its last digits.
 */
const footToMeterConst = 0.3048
const minInchPrecisionFract = 128
const minFootPrecisionFract = 12 * minInchPrecisionFract

/** Rounds to 1/128 inch, like all imperial lengths and areas: no tape measure shows less. */
export const roundInch = (inches: number) => Math.round(inches * minInchPrecisionFract) / minInchPrecisionFract
export const roundFoot = (feet: number) => Math.round(feet * minFootPrecisionFract) / minFootPrecisionFract

export const meterToFoot = (meters: number) => roundFoot(meters * (1 / footToMeterConst))
export const footToMeter = (feet: number) => roundFoot(feet) * footToMeterConst
export const meterToInch = (meters: number) => roundInch(meters * (1 / footToMeterConst * 12))
export const inchToMeter = (inches: number) => roundInch(inches) * (footToMeterConst / 12)
export const meterToYard = (meters: number) => meterToFoot(meters) / 3
export const yardToMeter = (yards: number) => footToMeter(yards * 3)
export const meterToCm = (meters: number) => meters * 100
export const cmToMeter = (cm: number) => cm / 100
export const meterToMm = (meters: number) => meters * 1000
export const mmToMeter = (mm: number) => mm / 1000
export const meterToKm = (meters: number) => meters / 1000
export const kmToMeter = (km: number) => km * 1000
export const kmToMile = (km: number) => km * 0.621371
export const mileToKm = (miles: number) => miles * 1.60934
export const meterToMile = (meters: number) => kmToMile(meterToKm(meters))
export const mileToMeter = (miles: number) => kmToMeter(mileToKm(miles))

export const squareMeterToSquareFoot = (area: number) => roundFoot(area * (1 / 0.09290304))
export const squareFootToSquareMeter = (area: number) => 0.09290304 * roundFoot(area)
export const squareMeterToSquareInch = (area: number) => roundInch(1550 * area)
export const squareInchToSquareMeter = (area: number) => 0.00064516 * roundInch(area)
export const squareMeterToSquareYard = (area: number) => area * 1.19599
export const squareYardToSquareMeter = (area: number) => area * 0.836127327641871
export const squareMeterToAcres = (area: number) => area * 0.000247105
export const acresToSquareMeters = (acres: number) => acres * 4046.86

export const cubicMeterToCubicInch = (volume: number) => volume * 61023.7
export const cubicInchToCubicMeter = (volume: number) => volume * 0.0000163871
export const cubicMeterToCubicFeet = (volume: number) => volume * 35.3147
export const cubicFeetToCubicMeter = (volume: number) => volume * 0.0283168
export const cubicMeterToCubicYard = (volume: number) => volume * 1.30795
export const cubicYardToCubicMeter = (volume: number) => volume * 0.764555
export const cubicMeterToLiter = (volume: number) => volume * 1000
export const literToCubicMeter = (liters: number) => liters * 0.001
export const cubicMeterToGallon = (volume: number) => volume * 264.172
export const gallonToCubicMeter = (gallons: number) => gallons * 0.00378541
export const cubicMeterToFluidOunce = (volume: number) => volume * 33814
export const fluidOunceToCubicMeter = (ounces: number) => ounces * 0.0000295735
export const literToGallon = (liters: number) => liters * 0.264172
export const gallonToLiter = (gallons: number) => gallons * 3.78541

export const gramToPound = (grams: number) => grams * 0.00220462
export const poundToGram = (pounds: number) => pounds * 453.592
export const gramToTon = (grams: number) => grams * 0.00000110231
export const tonToGram = (tons: number) => tons * 907185
export const gramToYard = (grams: number) => grams * 0.0000015349490597851
export const yardToGram = (yards: number) => yards * 651487.41818183

export const secondToMinute = (seconds: number) => seconds / 60
export const minuteToSecond = (minutes: number) => minutes * 60
export const secondToHour = (seconds: number) => seconds / 3600
export const hourToSecond = (hours: number) => hours * 3600

export const unitSystemImperial = 'imperial'
export const unitSystemInternational = 'international'
const roadUnits: Record<string, string> = { [unitSystemImperial]: 'mi', [unitSystemInternational]: 'km' }

/** Returns miles or kilometres, whichever the unit system prefers; other units stay as they are. */
export function convertUnitSystem(unit: string, category?: string | null, system?: string | null) {
  const isRoad = category === 'length' && (unit === 'km' || unit === 'mi')
  return isRoad ? roadUnits[system ?? ''] ?? unit : unit
}

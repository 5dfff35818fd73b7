export const unitSystemImperial = 'imperial'
export const unitSystemInternational = 'international'
const roadUnits: Record<string, string> = { [unitSystemImperial]: 'mi', [unitSystemInternational]: 'km' }

/** The unit that a unit system prefers: miles or kilometres; any other stays as it is. */
export function convertUnitSystem(unit: string, category?: string | null, system?: string | null) {
  const isRoad = category === 'length' && (unit === 'km' || unit === 'mi')
  return isRoad ? roadUnits[system ?? ''] ?? unit : unit
}

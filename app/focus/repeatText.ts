import { RepeatFrequency, type AgendaItem } from '../../model/agenda'
import { dateText } from '../controls/display/dateText'
import { findText, label, res } from '../core/texts/texts'

const { Daily, Weekly, Monthly, Yearly } = RepeatFrequency
const names = { [Daily]: 'AG.FREQDAILY', [Weekly]: 'AG.FREQWEEKLY', [Monthly]: 'AG.FREQMONTHLY', [Yearly]: 'AG.FREQYEARLY' } as const

/** Returns lines that say how an appointment repeats; none if it doesn't repeat. */
export function repeatText({ frequency, repeatInterval, repeatDays, repeatUntil }: AgendaItem, timeZone?: string | null) {
  if (!frequency) return []
  const days = frequency === Weekly && repeatDays ? ` (${repeatDays.split(',').map((day) => findText(`WD.${day}`)?.[0]).join(' ')})` : ''
  return [
    `${label('AG.FREQUENCY')} ${res(names[frequency])}`,
    ...frequency === Yearly ? [] : [`${label('AG.INTERVAL')} ${repeatInterval}${days}`],
    `${label('AG.UNTIL')} ${dateText(repeatUntil, 'fulldatetime', timeZone)}`,
  ]
}

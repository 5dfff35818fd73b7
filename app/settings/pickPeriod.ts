import { addSeconds, diffSec } from '../../model/dates/dates'
import type { OpenHourSlot } from '../../model/schedule'
import { datePicker } from '../controls/dates/datePicker'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { res } from '../core/texts/texts'

type Side = 'from' | 'to'

/** Moves one side of a period. A new start moves the end along; a new end only moves the start if it would lie before that. */
export function movePeriod(item: OpenHourSlot, side: Side, picked: Date): OpenHourSlot {
  const [from, to] = [item.from!, item.to!].sort()
  const span = diffSec(new Date(to), new Date(from))
  const text = picked.toISOString()
  if (side === 'from') return { ...item, from: text, to: addSeconds(picked, span).toISOString() }
  return { ...item, to: text, from: text < from ? addSeconds(picked, -span).toISOString() : from }
}

/** Asks for the start or end of a period and saves it. If that fails, the picker stays open. */
export function pickPeriod(item: OpenHourSlot, side: Side, format: 'time' | 'datetime', store: (changed: OpenHourSlot) => Promise<unknown>) {
  datePicker({
    caption: res(side === 'from' ? 'QV.FROM' : 'QV.TO'), date: new Date(item[side]!), format,
    ok(picked) {
      const changed = format === 'time' ? { ...item, [side]: picked.date.toISOString() } : movePeriod(item, side, picked.date)
      underWait(() => store(changed)).then(picked.close, showError)
    },
  })
}

import { computed, reactive, ref } from 'vue'
import { convertQuantityWithUnitToPerItem } from '../../model/documents/itemHelper'
import { calcHistory } from '../../model/measures/calcHistory'
import { conversions, resultText } from '../../model/measures/calcResult'
import { appendFraction, appendUnit, getValueSplit } from '../../model/measures/footInch'
import { evaluate, plainUnit } from '../../model/measures/formula'
import { append, canBePasted, display } from '../../model/measures/formulaText'
import { roundTo } from '../../model/measures/numbers'
import { converter, convertFromTo } from '../../model/measures/units'
import { withoutGroupSpaces } from '../controls/inputs/decimalSign'
import type { ActiveControl } from '../core/device/activeControl'
import { analyticsService } from '../core/device/analytics'
import { authPersistence, perUser } from '../core/device/authPersistence'

/** The tabs with their text keys. `unitBars` below has the units of each tab. */
export const calcTabs = {
  numeric: 'CALC.CALC', length: 'CALC.LENGTH', area: 'CALC.AREA', volume: 'CALC.VOLUME', weight: 'CALC.WEIGHT',
} as const
type CalcTab = keyof typeof calcTabs

export const unitBars = {
  numeric: {},
  length: { km: 'CALC.KMETERS', m: 'CALC.METERS', cm: 'CALC.CM', mm: 'CALC.MM', mi: 'CALC.MILES', ft: 'CALC.FEET', in: 'CALC.INCHES' },
  area: { m2: 'CALC.SQUAREMETERS', ft2: 'CALC.SQUAREFEET', ac: 'CALC.ACRES', y2: 'CALC.SQUAREYARDS' },
  volume: {
    m3: 'CALC.CUBICMETERS', ft3: 'CALC.CUBICFEET', y3: 'CALC.CUBICYARDS', l: 'CALC.LITERS', ga: 'CALC.GALLONS', oz: 'CALC.OUNCES',
  },
  weight: { kg: 'CALC.KG', lb: 'CALC.POUNDS', t: 'CALC.TONS' },
} as const
const firstUnits = { numeric: null, length: 'ft', area: 'ft2', volume: 'l', weight: 'lb' }

const hasUnit = (formula: string) => /[a-z'"]/.test(formula)
/** Matches the first term of a formula if it has no unit. */
const firstNumber = /^-?[\d.,*/ ]*\d(?= *(?:[-+]|$))/

/** Returns the name that a tab uses for a unit, such as ft for '. */
function toBarUnit(unit: string, tab: CalcTab) {
  const { to } = converter(unit, tab) ?? {}
  return Object.keys(unitBars[tab]).find((offered) => converter(offered, tab)!.to === to) ?? unit
}

const lastTab = () => authPersistence.getValue('CalcActiveSubTab') || 'length'

/** Controller of one opened calculator. `active` is the field that had the focus, if there was one. */
export function calculatorController(active: ActiveControl = {}, close: () => void) {
  const measure = active.getUnitCategory?.()
  /** The unit of the field's value, which can be a measure or a number. A price has none. */
  const target = { ...measure ?? active.getNumberUnit?.() }
  const { holds = 1 } = target
  /** Follows a number of the field if its unit matters: 12.5 m, or 12*10.76 ft2 for 12 boxes. */
  const ownUnit = target.unit ? `${holds === 1 ? '' : `*${holds}`} ${target.unit}` : ''
  const canApply = !!active.change
  const tab = ref<CalcTab>('numeric')
  const unit = ref<string | null>(null)
  const formula = ref('')
  const history = ref(calcHistory.deserialize(authPersistence.getValue(perUser('CalcHistory'))))
  /** Keys that replace the shown value instead of continuing it: digits and the point, after a result also backspace. */
  let begins: RegExp | undefined
  /** Follows the shown value once other units are added to it: 12.5+8' is 12.5 m+8', because both would be feet otherwise. */
  let shownUnit = ''

  const context = computed(() => {
    if (tab.value !== 'numeric') return { unit: unit.value, category: tab.value }
    // 3'*8' for a quantity in sq m is 2.23, but 24/2 is always 12.
    return target.category && hasUnit(formula.value) ? target : plainUnit(formula.value)
  })
  const value = computed(() => evaluate(formula.value, context.value))
  const text = computed(() => display(formula.value, context.value))
  const result = computed(() => {
    const text = resultText(formula.value, context.value)
    // Without its unit, an area of 96 ft2 would count 96 boxes.
    return context.value === target && /\d$/.test(text) ? `${text} ${target.unit}` : text
  })
  const resultDisplay = computed(() => display(result.value, context.value))

  function setTab(name: string) {
    const wasNumber = tab.value === 'numeric'
    tab.value = (name in calcTabs ? name : 'numeric') as CalcTab
    authPersistence.setValue('CalcActiveSubTab', tab.value)
    const own = tab.value === target.category && target.unit
    unit.value = own ? toBarUnit(own, tab.value) : authPersistence.getValue(`CalcUnitSelector.${tab.value}`) || firstUnits[tab.value]
    // 11 boxes aren't 11 sq ft.
    if (own && wasNumber && holds !== 1 && (begins || shownUnit)) formula.value = formula.value.replace(firstNumber, `$&${ownUnit}`)
  }

  function setUnit(chosen: string) {
    unit.value = chosen
    authPersistence.setValue(`CalcUnitSelector.${tab.value}`, chosen)
  }

  function commit() {
    const entry = `${text.value} = ${resultDisplay.value}`
    history.value = calcHistory.push(history.value, entry)
    authPersistence.setValue(perUser('CalcHistory'), calcHistory.serialize(history.value))
    analyticsService.sendEvent('calc', tab.value, `(${entry})`)
  }

  /** Writes the result into the field, converted to the field's unit or pieces. */
  function apply() {
    if (!Number.isFinite(value.value)) return
    close()
    const { category, unit: from } = context.value
    const to = target.unitToReturn ?? target.unit
    active.change?.(convertQuantityWithUnitToPerItem(value.value, target.category, to, holds, category, from))
  }

  /** Replaces the formula with its result. Pressed again, writes the result into the field. */
  function equals() {
    if (!formula.value || !result.value) return
    if (text.value !== resultDisplay.value) commit()
    if (formula.value === result.value) return apply()
    formula.value = result.value
    begins = /^(back|[\d.])$/
  }

  function edit(key: string) {
    const [before, last] = getValueSplit(formula.value)
    switch (key) {
      case 'clear': return ''
      case 'back': return formula.value.trimEnd().slice(0, -1)
      case 'feet': return before + appendUnit(last, "'")
      case 'inches': return before + appendUnit(last, '"')
      case 'fraction': return before + appendFraction(last)
      default: return withoutGroupSpaces(append(formula.value, key, context.value))
    }
  }

  /** Handles a key of the keypad ('clear', 'back', 'feet', 'inches', 'fraction', '=') or any typed character. */
  function press(key: string) {
    if (key === '=') return equals()
    if (begins) shownUnit = tab.value === 'numeric' ? ownUnit : ` ${unit.value}`
    if (begins?.test(key)) formula.value = ''
    // Without a space, the minus after a shown 12' would be a hyphen, as in 12'-3".
    else if (begins && key === '-') formula.value = formula.value.replace(/'$/, "' ")
    begins = undefined
    if (!formula.value) shownUnit = ''
    const edited = edit(key)
    formula.value = hasUnit(edited) ? edited.replace(firstNumber, `$&${shownUnit}`) : edited
  }

  function paste(pasted: string) {
    begins = undefined
    shownUnit = ''
    if (canBePasted(pasted)) formula.value = append('', pasted, context.value)
  }

  analyticsService.sendEvent('calc', active.id ?? active.$input?.id)
  const last = lastTab()
  // A price must not open the tab for lengths: there, 100 / 4 means 25 inches, which would give 2.08 feet.
  // A quantity in feet or in boxes must not open the tab for areas, either.
  const isOther = last === 'length' || (target.category && (last !== target.category || holds !== 1))
  setTab(measure?.category ?? (canApply && isOther ? 'numeric' : last))
  const start = active.init?.() ?? ''
  const stored = start === '' ? undefined : target.unitToReturn
  paste(String(stored ? roundTo(convertFromTo(Number(start), stored, unit.value, target.category), 5) : start))
  begins = /^[\d.]$/

  return reactive({
    tab, unit, formula, value, text, result, resultDisplay, history, canApply,
    panel: computed(() => (tab.value === 'numeric' ? [] : conversions(value.value, context.value))),
    setTab, setUnit, press, paste, apply,
  })
}
export type Calculator = ReturnType<typeof calculatorController>

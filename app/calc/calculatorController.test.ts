import { beforeEach, expect, test, vi } from 'vitest'
import { authPersistence } from '../core/device/authPersistence'
import { language } from '../core/texts/texts'
import { calculatorController } from './calculatorController'

const type = (calculator: ReturnType<typeof calculatorController>, keys: string) => [...keys].forEach(calculator.press)

beforeEach(authPersistence.forgetMemory)

test('the value of a field is read in its shown unit, and the result returned in its stored unit', () => {
  const change = vi.fn()
  const close = vi.fn()
  const wall = { init: () => 1.524, change, getUnitCategory: () => ({ category: 'length', unit: "'", unitToReturn: 'm' }) }
  const calculator = calculatorController(wall, close)
  expect(calculator).toMatchObject({ tab: 'length', unit: 'ft', formula: '5', canApply: true })

  type(calculator, "' 6 1/2")
  calculator.press('=')
  expect(calculator.formula).toBe('5\' 6 1/2"')
  expect(close).not.toHaveBeenCalled()
  calculator.press('=')
  expect(close).toHaveBeenCalledOnce()
  expect(change.mock.lastCall![0]).toBeCloseTo(1.6891, 5)

  const plain = calculatorController(wall, close)
  plain.setTab('numeric')
  plain.paste("5' 6")
  plain.apply()
  expect(change.mock.lastCall![0]).toBeCloseTo(1.6764, 5)
})

test('without a field, the calculator opens with the last tab, unit and results', () => {
  authPersistence.setValue('CalcActiveSubTab', 'weight')
  expect(calculatorController(undefined, () => {})).toMatchObject({ tab: 'weight', unit: 'lb', formula: '', canApply: false })
  authPersistence.setValue('CalcActiveSubTab', 'money')
  const calculator = calculatorController(undefined, () => {})
  expect(calculator).toMatchObject({ tab: 'numeric', unit: null })

  type(calculator, '2*3=')
  type(calculator, '+4=')
  expect(calculator.formula).toBe('10')
  type(calculator, '7')
  expect(calculator.formula).toBe('7')
  calculator.setTab('area')
  calculator.setUnit('ac')

  const next = calculatorController(undefined, () => {})
  expect(next).toMatchObject({ tab: 'area', unit: 'ac', history: ['6+4 = 10', '2×3 = 6'] })
})

test('a result keeps its unit when other ones are added', () => {
  const concrete = calculatorController(undefined, () => {})
  concrete.setTab('volume')
  concrete.setUnit('y3')
  type(concrete, '20\'*20\'*4"=+27ft3')
  expect(concrete.value).toBe(5.93827)
})

test('inches are subtracted from a result in feet, not added as in 12\'-3"', () => {
  const wall = calculatorController(undefined, () => {})
  type(wall, '4\'*3=-3"')
  expect(wall.result).toBe('11\' 9"')
})

test('for a plain number, the tab for lengths is not opened, and pasted formulas that cannot be read are ignored', () => {
  const price = { init: () => '100', change: vi.fn() }
  const calculator = calculatorController(price, () => {})
  for (const pasted of ['(10+2)*3', '200+13%']) calculator.paste(pasted)
  type(calculator, '/4')
  calculator.apply()
  expect(price.change).toHaveBeenCalledWith(25)
  authPersistence.setValue('CalcActiveSubTab', 'weight')
  expect(calculatorController(price, () => {}).tab).toBe('weight')
})

test.each<[string, string, string, string | null, string, number, holds?: number]>([
  ['length', 'm', 'length', 'm', "2' 6", 0.762],
  ['length', 'm', 'numeric', null, "2' 6", 0.762],
  ['length', 'm', 'numeric', null, "+2' 6", 12.262],
  ['length', 'm', 'numeric', null, "*2 + 2' 6", 23.762],
  ['area', 'm2', 'area', 'm2', "12'*8'=+3'*2'", 9.47611],
  ['area', 'ft2', 'numeric', null, '1250mm*800mm', 10.76391],
  ['area', 'm2', 'numeric', null, '24/2', 12],
  ['area', 'ft2', 'area', 'ft2', "12'*8'*1.1", 105.6],
  ['area', 'ft2', 'area', 'm2', '2', 21.52799],
  ['area', 'ft2', 'length', 'ft', "5'", 5],
  ['area', 'ft2', 'numeric', null, "12'*11.5'", 9, 15.5],
  ['area', 'ft2', 'area', 'm2', '12.8', 9, 15.5],
  ['area', 'ft2', 'numeric', null, '4+5', 9, 15.5],
  ['area', 'ft2', 'numeric', null, '+1', 12.5, 15.5],
  ['area', 'ft2', 'numeric', null, "12'*11.5'=*1.1", 10, 15.5],
  ['area', 'ft2', 'area', 'ft2', "+3'*4'", 13, 15.5],
  ['area', 'ft2', 'area', 'ft2', '+12', 13, 15.5],
])('for a quantity of the category %s in %s, the tab %s with the unit %s changes %s to %d', (category, unit, tab, chosen, keys, result, holds) => {
  authPersistence.setValue('CalcUnitSelector.area', 'ac')
  // The value counts boxes, which aren't an area.
  authPersistence.setValue('CalcActiveSubTab', holds ? category : 'weight')
  const quantity = { init: () => '11.5', change: vi.fn(), getNumberUnit: () => ({ category, unit, holds }) }
  const calculator = calculatorController(quantity, () => {})
  expect(calculator.tab).toBe('numeric')
  calculator.setTab(tab)
  if (chosen === 'm2') calculator.setUnit(chosen)
  expect(calculator.unit).toBe(chosen)
  type(calculator, keys)
  calculator.apply()
  expect(quantity.change.mock.lastCall![0]).toBeCloseTo(result, 4)
})

test('a digit replaces the value of the field, other keys continue it', () => {
  const after = (keys: string[]) => {
    const calculator = calculatorController({ init: () => '10.00', change() {} }, () => {})
    keys.forEach(calculator.press)
    return calculator.formula
  }
  expect([['2', '5'], ['+', '5'], ['back']].map(after)).toEqual(['25', '10.00+5', '10.0'])
})

test('in French, a space separates thousands', () => {
  language.value = 'fr'
  const calculator = calculatorController({ init: () => '', change() {} }, () => {})
  type(calculator, '1 250.50+12 500 000=')
  expect(calculator.formula).toBe('12501250.5')
  language.value = 'en'
})

test('a result that is not a number is not written into the field', () => {
  const change = vi.fn()
  const calculator = calculatorController({ init: () => '$1,234.50', change }, () => {})
  expect(calculator.formula).toBe('1,234.50')
  type(calculator, '/0=')
  calculator.apply()
  expect(calculator.formula).toBe('1,234.50/0')
  expect(change).not.toHaveBeenCalled()
})

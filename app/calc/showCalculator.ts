import { showDialog, type DialogHandle } from '../core/dialogs/dialogs'
import type { Events } from '../core/events'
import { res } from '../core/texts/texts'
import Calculator from './Calculator.vue'
import { calculatorController } from './calculatorController'

let shown: DialogHandle | undefined

/** Opens the calculator. The result goes to the control `active`, if there is one. */
export function showCalculator({ active }: Events['show-calculator'] = {}) {
  shown?.closeModal()
  const model = calculatorController(active, () => shown?.closeModal())
  shown = showDialog(Calculator, { title: res('CALC.TITLE'), medium: true, noScroll: true, props: { model } })
}

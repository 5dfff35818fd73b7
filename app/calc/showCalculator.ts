import { showDialog, type DialogHandle } from '../core/dialogs/dialogs'
import type { Events } from '../core/events'
import { res } from '../core/texts/texts'
import Calculator from './Calculator.vue'
import { calculatorController } from './calculatorController'
import CalculatorFooter from './CalculatorFooter.vue'

let shown: DialogHandle<object> | undefined

/** Opens the calculator; the result goes to the control that asked, if there is one. */
export function showCalculator({ active }: Events['show-calculator'] = {}) {
  shown?.closeModal()
  const model = calculatorController(active, () => shown?.closeModal())
  shown = showDialog({
    title: res('CALC.TITLE'),
    model,
    content: Calculator,
    footer: model.canApply ? CalculatorFooter : undefined,
    medium: true,
    noScroll: true,
  })
}

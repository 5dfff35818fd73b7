import { markRaw } from 'vue'
import { nativeBridge } from './nativeBridge'
import { pageState } from '../pageState'

type InputType = 'text' | 'numeric' | 'decimal'
interface ControlUnit { category: string, unit?: string | null, unitToReturn?: string | null }

/** The input that has the focus, as the calculator and the phone's keyboard need it. */
export interface ActiveControl {
  id?: string
  $input?: HTMLElement | null
  $index?: number
  /** Its value now. Only a control with `init` and `change` can take the calculator's result. */
  init?: () => unknown
  change?: (value: unknown) => void
  getInputType?: () => InputType
  getUnitCategory?: () => ControlUnit | null | undefined
}

const state = pageState(() => ({
  control: undefined as ActiveControl | undefined,
  /** Shows the bar of feet and inches above the phone's keyboard. */
  keyboardExtra: undefined as { inputType: InputType, unitCategory: ControlUnit } | undefined,
}))

export const getActiveControl = () => state.control
export const getKeyboardExtra = () => state.keyboardExtra
export const isControlActiveForCalc = () => !!state.control?.init && !!state.control.change

export function registerActiveControl(control: ActiveControl) {
  unregisterActiveControl()
  // Both would write into it.
  if (control.$input?.matches('[readonly]')) return
  if (control.getInputType) nativeBridge.setInputType(control.getInputType())
  state.control = markRaw(control)
  const unitCategory = control.getUnitCategory?.()
  if (control.getInputType && unitCategory?.category === 'length') {
    state.keyboardExtra = { inputType: control.getInputType(), unitCategory }
  }
}

export function unregisterActiveControl() {
  nativeBridge.setInputType('text')
  state.keyboardExtra = undefined
  state.control = undefined
}

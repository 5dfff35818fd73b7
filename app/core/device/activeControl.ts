import { markRaw } from 'vue'
import { nativeBridge } from './nativeBridge'
import { pageState } from '../pageState'

type InputType = 'text' | 'numeric' | 'decimal'
/** With `holds`, the value counts pieces that each hold so much of the unit. */
interface ControlUnit { category: string, unit?: string | null, unitToReturn?: string | null, holds?: number }

/** The focused input, as the calculator and the phone's keyboard use it. */
export interface ActiveControl {
  id?: string
  $input?: HTMLElement | null
  $index?: number
  /** Returns the current value. The calculator can only be used with controls that have `init` and `change`. */
  init?: () => unknown
  change?: (value: unknown) => void
  getInputType?: () => InputType
  getUnitCategory?: () => ControlUnit | null | undefined
  /** Returns the unit of a plain number, such as a quantity in sq ft. The calculator converts measures to it. */
  getNumberUnit?: () => ControlUnit | null | undefined
}

const state = pageState(() => ({
  control: undefined as ActiveControl | undefined,
  /** Set while the bar with feet and inches is shown above the phone's keyboard. */
  keyboardExtra: undefined as { inputType: InputType, unitCategory: ControlUnit } | undefined,
}))

export const getActiveControl = () => state.control
export const getKeyboardExtra = () => state.keyboardExtra
export const isControlActiveForCalc = () => !!state.control?.init && !!state.control.change

export function registerActiveControl(control: ActiveControl) {
  unregisterActiveControl()
  // The calculator and the bar above the keyboard would write into a read-only field.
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

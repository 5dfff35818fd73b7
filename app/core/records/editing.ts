import type { InjectionKey } from 'vue'

/** What editedRecord tells the fields of its screen. */
interface Editing {
  isReadOnly: boolean
  /** Of a record that saves itself: stores what the field changed. */
  saveField?: () => Promise<unknown>
}

export const editingKey: InjectionKey<Editing> = Symbol('editing')

import type { InjectionKey } from 'vue'

/** What editedRecord provides to the fields of its screen. */
interface Editing { isReadOnly: boolean }

export const editingKey: InjectionKey<Editing> = Symbol('editing')

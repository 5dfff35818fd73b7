import type { InjectionKey } from 'vue'

/** What editedRecord tells the fields of its screen. */
interface Editing { isReadOnly: boolean }

export const editingKey: InjectionKey<Editing> = Symbol('editing')

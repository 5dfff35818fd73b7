import type { InjectionKey } from 'vue'

/** What editedRecord provides to the fields of its screen. */
export const editingKey: InjectionKey<{ save: () => unknown, isReadOnly: boolean }> = Symbol('editing')

import { computed } from 'vue'
import type { ItemProvider } from '../../../model/documents/itemProviderFilter'
import { authPersistence } from '../../core/device/authPersistence'

/** Where all screens search for items: the last choice of the user, or a value set by a screen. */
export const itemProvider = computed({
  get: () => Number(authPersistence.getValue('ItemProviderSelection')) as ItemProvider,
  set: (provider) => authPersistence.setValue('ItemProviderSelection', provider),
})

import { computed } from 'vue'
import type { ItemProvider } from '../../../model/documents/itemProviderFilter'
import { authPersistence } from '../../core/device/authPersistence'

/** Where searches for items look, on every screen: the user's last choice, or what a screen has set. */
export const itemProvider = computed({
  get: () => Number(authPersistence.getValue('ItemProviderSelection')) as ItemProvider,
  set: (provider) => authPersistence.setValue('ItemProviderSelection', provider),
})

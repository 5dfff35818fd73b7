import { computed } from 'vue'
import type { ItemProvider } from '../../../model/itemProviderFilter'
import { authPersistence } from '../../core/authPersistence'

/** Where searches for items look. All of them begin with the user's last choice. */
export const itemProvider = computed({
  get: () => Number(authPersistence.getValue('ItemProviderSelection')) as ItemProvider,
  set: (provider) => authPersistence.setValue('ItemProviderSelection', provider),
})

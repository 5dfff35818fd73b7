import { isEditable } from '../../model/accessRights'
import type { Client } from '../../model/client'
import { authPersistence } from '../core/device/authPersistence'
import { getUserProfile } from '../core/user/profile'

/**
 * Returns whether the user sees only name, address and phone numbers of a client: they were given work there, but it isn't their client.
 */
export const isPartlyVisible = (client?: Client & { userId?: unknown }) => !!client?.id && !client.userId

/** Returns whether the user may edit a client, write to them and make notes. */
export const canEditClient = (client?: Client) =>
  !isPartlyVisible(client) && isEditable(getUserProfile().clients, client, authPersistence.getUserId())

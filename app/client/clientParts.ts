import { isEditable } from '../../model/accessRights'
import type { Client } from '../../model/client'
import { authPersistence } from '../core/device/authPersistence'
import { getUserProfile } from '../core/user/profile'

/** Whoever was given work for a client sees where to go and whom to call, and not whose client it is. */
export const isToldInPart = (client?: Client & { userId?: unknown }) => !!client?.id && !client.userId

/** Whether the user may write to a client, and about them. */
export const canEditClient = (client?: Client) =>
  !isToldInPart(client) && isEditable(getUserProfile().clients, client, authPersistence.getUserId())

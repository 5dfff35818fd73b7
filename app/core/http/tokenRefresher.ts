import { ownProvider, type UserInfo } from '../../../model/user'
import type { ApiResponse } from './response'
import { authPersistence } from '../device/authPersistence'
import { pageState } from '../pageState'
import { sendRequest } from './request'

const state = pageState(() => ({ flight: undefined as Promise<ApiResponse<UserInfo>> | undefined }))

async function renew(userId: unknown, refreshToken: string) {
  console.log('Token invalid, request a refresh token.')
  try {
    const body = new URLSearchParams({ grant_type: 'refresh_token', client_id: ownProvider, refresh_token: refreshToken })
    const answer = await sendRequest<UserInfo>({ url: 'Token', method: 'POST', body })
    if (userId !== authPersistence.getUserId()) throw new Error('The user has left')
    authPersistence.setToken(answer.data.access_token)
    authPersistence.setRefreshToken(answer.data.refresh_token)
    console.log('Access token updated from the refresh token.')
    return answer
  } catch (failure) {
    console.log('Unable to get a new access token from the provided refresh token.')
    throw failure
  } finally {
    state.flight = undefined
  }
}

export const tokenRefresher = {
  /** Gets a new token for the user. Simultaneous calls share one request. */
  refresh: (userId: unknown, refreshToken: string) => (state.flight ??= renew(userId, refreshToken)),
}

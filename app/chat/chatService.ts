import type { ChatMessage, Conversation } from '../../model/chat'
import { isUnreached } from '../core/http/response'
import { http } from '../core/http/http'

type Id = number | string | null | undefined
type Answer = { msgs: ChatMessage[] }

/** Sends a message. Without a response, it is sent once more: the server stores messages with the same key only once. */
async function post(url: string, body: object, requestKey: string) {
  const send = () => http.send({ url, method: 'POST', body, query: { requestKey }, patience: 30 })
  await send().catch((failure) => {
    if (!isUnreached(failure)) throw failure
    return send()
  })
}

/** Requests to read and write one kind of messages. */
export interface MessageProvider {
  getMessages: (query: object) => Promise<Answer>
  postMessage: (body: object, requestKey: string) => Promise<void>
  markAsReadOn: (userId?: Id, place?: object) => Promise<void>
}

/** Messages of chats ({ chatUserId, channelId }) and of clients' feeds ({ clientId }, or { shareId } for visitors with a link). */
export const chatMessages: MessageProvider = {
  getMessages: (query) => http.get('chatpoll', query),
  postMessage: (body, requestKey) => post('chat', body, requestKey),
  markAsReadOn: (userId, place) => http.put(userId ? `chat/${userId}` : 'chat', undefined, place),
}

/** Private notes about a client: { clientId } */
export const noteMessages: MessageProvider = {
  getMessages: (query) => http.get('notepoll', query),
  postMessage: (body, requestKey) => post('note', body, requestKey),
  markAsReadOn: () => Promise.resolve(),
}

interface Channel { name?: string | null, clientId?: Id, projectId?: Id, forceNew?: true }

export const chatService = {
  getConversations: () => http.get<{ msgs: Conversation[] }>('conversations'),
  /** Returns the existing channel of a client or document, or a new one. `forceNew` always creates a new one. */
  createChannel: (channel: Channel, requestKey?: string) =>
    http.post<{ channelId: number, channelName: string }>('conversations', undefined, { ...channel, requestKey }),
  addUserToChannel: (query: { channelId: Id, userIdToAdd?: Id, groupIdToAdd?: Id, chatWithUserId: Id }) =>
    http.put<void>('conversations', undefined, query),
  /** Removes the user from a channel. */
  removeUserToChannel: (channelId: Id) => http.delete<void>(`conversations/${channelId}`),
}

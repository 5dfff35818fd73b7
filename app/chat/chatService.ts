import type { ChatMessage, Conversation } from '../../model/chat'
import { http } from '../core/http/http'

type Id = number | string | null | undefined
type Answer = { msgs: ChatMessage[] }

/** Where the messages of one kind are read and written. */
export interface MessageProvider {
  getMessages: (query: object) => Promise<Answer>
  postMessage: (body: object, requestKey?: string) => Promise<void>
  markAsReadOn: (userId?: Id, place?: object) => Promise<void>
}

/** Chats by { chatUserId, channelId }, the feed of a client by { clientId }, or by { shareId } for whoever has its link alone. */
export const chatMessages: MessageProvider = {
  getMessages: (query) => http.get('chatpoll', query),
  postMessage: (body, requestKey) => http.post('chat', body, { requestKey }),
  markAsReadOn: (userId, place) => http.put(userId ? `chat/${userId}` : 'chat', undefined, place),
}

/** The private notes about a client, by { clientId }. */
export const noteMessages: MessageProvider = {
  getMessages: (query) => http.get('notepoll', query),
  postMessage: (body, requestKey) => http.post('note', body, { requestKey }),
  markAsReadOn: () => Promise.resolve(),
}

interface Channel { name?: string | null, clientId?: Id, projectId?: Id, forceNew?: true }

export const chatService = {
  getConversations: () => http.get<{ msgs: Conversation[] }>('conversations'),
  /** The channel that a client or document has already, unless `forceNew`. */
  createChannel: (channel: Channel, requestKey?: string) =>
    http.post<{ channelId: number, channelName: string }>('conversations', undefined, { ...channel, requestKey }),
  addUserToChannel: (query: { channelId: Id, userIdToAdd?: Id, groupIdToAdd?: Id, chatWithUserId: Id }) =>
    http.put<void>('conversations', undefined, query),
  /** The user leaves the channel. */
  removeUserToChannel: (channelId: Id) => http.delete<void>(`conversations/${channelId}`),
}

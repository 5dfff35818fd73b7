import { computed, onScopeDispose, reactive } from 'vue'
import type { Conversation } from '../../model/chat'
import { authPersistence } from '../core/device/authPersistence'
import { showError } from '../core/dialogs/errors'
import { newestOnly } from '../core/records/newestOnly'
import { generateChannelNameFromContext, type ChatContext } from './channelName'
import { chatService } from './chatService'

/** A row of the list. The first one can stand for a channel that doesn't exist yet (`fromContext`); opening it creates the channel. */
export type ConversationRow = Conversation & { fromContext?: true }

const isSame = (one: unknown, other: unknown) => String(one) === String(other)

/** Controller of the list of the user's conversations, loaded every five seconds. */
export function conversationsController(given?: ChatContext | null) {
  const ask = newestOnly()
  const view = reactive({
    context: given,
    rows: undefined as Conversation[] | undefined,
    isLoading: false,
    /** Prevents showing the same error every five seconds. */
    hasFailed: false,

    /** The rows, starting with a new channel about the user's current client or document, unless there is one already. */
    conversations: computed((): ConversationRow[] | undefined => {
      const { context, rows } = view
      const { client, project } = context ?? {}
      if (!rows || !(client || project)) return rows
      const isAbout = ({ clientId, projectId }: Conversation) =>
        (client && isSame(clientId, client.id)) || (project && isSame(projectId, project.id))
      if (rows.some(isAbout)) return rows
      const loggedUserName = authPersistence.getFullUserName() || authPersistence.getUserName()
      const channelName = generateChannelNameFromContext({ ...context, loggedUserName })
      return [{ channelName, clientId: client?.id, projectId: project?.id, fromContext: true }, ...rows]
    }),

    async refresh() {
      const isNewest = ask()
      view.isLoading = true
      try {
        const { msgs } = await chatService.getConversations()
        if (isNewest()) Object.assign(view, { rows: msgs, hasFailed: false })
      } catch (failure) {
        if (isNewest() && !view.hasFailed) showError(failure)
        view.hasFailed = true
      } finally {
        if (isNewest()) view.isLoading = false
      }
    },

    async leave({ channelId, fromContext }: ConversationRow) {
      if (fromContext) {
        view.context = null
        return
      }
      try {
        await chatService.removeUserToChannel(channelId)
        await view.refresh()
      } catch (failure) {
        showError(failure)
      }
    },
  })

  view.refresh()
  const timer = setInterval(() => { if (!view.isLoading) view.refresh() }, 5000)
  onScopeDispose(() => clearInterval(timer))
  return view
}

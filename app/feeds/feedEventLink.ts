import { ChatEventType, type ChatMessage } from '../../model/chat'
import { navigateToFrom } from '../core/navigation/navigation'

/** Opens the document that a post is about, as the client sees it. */
export const feedEventLink = {
  follow({ eventType, eventExtraData }: ChatMessage) {
    if (eventType === ChatEventType.FeedEstimate) navigateToFrom(`estimate-preview/${eventExtraData}`)
    if (eventType === ChatEventType.FeedInvoice) navigateToFrom(`invoice-preview/${eventExtraData}`)
  },
}

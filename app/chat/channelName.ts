import type { Client } from '../../model/client'
import { ProjectType } from '../../model/documents/projectType'
import { res } from '../core/texts/texts'

/** The client and the document that a conversation is about. */
export interface ChatContext {
  client?: Pick<Client, 'id' | 'name'>
  project?: { id?: number | string | null, typeId?: number | null, name?: string | null }
}

const kinds: Record<number, Parameters<typeof res>[0] | undefined> = {
  [ProjectType.Estimate]: 'MENU.ESTIMATE', [ProjectType.Invoice]: 'MENU.INVOICE', [ProjectType.WorkJob]: 'PROJECT.JOB',
}

/** Returns the name of a new channel, such as "Client: Ann Roy, Estimate: 2031". */
export function generateChannelNameFromContext({ client, project, loggedUserName }: ChatContext & { loggedUserName?: string | null }) {
  const kind = kinds[project?.typeId ?? -1]
  const parts = [
    client && `${res('CLIENT.TITLE')}: ${client.name ?? ''}`,
    project && `${kind ? res(kind) : ''}: ${project.name || res('NO.NAMES')}`,
  ].filter(Boolean)
  return parts.join(', ') || `New Channel: ${loggedUserName}`
}

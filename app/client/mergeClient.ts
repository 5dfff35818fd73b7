import type { Client } from '../../model/client'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import MergeClient from './MergeClient.vue'

/** Makes a client a contact of another one, who gets all that was theirs. Answers whether that was done. */
export const mergeClient = (client: Client) => askDialog<true>(MergeClient, { title: res('CLIENT.MERGE'), props: { client } })

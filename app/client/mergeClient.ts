import type { Client } from '../../model/client'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import MergeClient from './MergeClient.vue'

/** Lets the user make a client a contact of another one, who takes over all records. Returns whether that was done. */
export const mergeClient = (client: Client) => askDialog<true>(MergeClient, { title: res('CLIENT.MERGE'), props: { client } })

// Components of estimates and invoices that only the business needs, not its clients.
export { default as ItemList } from '../documents/lines/ItemList.vue'
export { default as DocumentAdds } from './DocumentAdds.vue'
export { default as DocumentBar } from './DocumentBar.vue'
export { default as DocumentFoot } from './DocumentFoot.vue'
export { default as DocumentSteps } from './DocumentSteps.vue'

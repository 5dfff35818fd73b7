// What the business sees of its estimates and invoices, and their clients don't.
export { default as ItemList } from '../documents/lines/ItemList.vue'
export { default as DocumentAdds } from './DocumentAdds.vue'
export { default as DocumentBar } from './DocumentBar.vue'
export { default as DocumentFoot } from './DocumentFoot.vue'
export { default as DocumentSteps } from './DocumentSteps.vue'

import { lazy } from '../../core/lazy'

/** Shows a form between the lines. Only loaded for documents that have a form. */
export const ElementView = lazy(() => import('../../templates/ElementProperties.vue'))

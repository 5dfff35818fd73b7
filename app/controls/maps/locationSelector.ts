import type { AddressLocation } from '../../../model/places/place'
import { askDialog } from '../../core/dialogs/dialogs'
import { res } from '../../core/texts/texts'
import LocationSelector from './LocationSelector.vue'

/** Lets the user choose one of the addresses around their current position. */
export const showLocationSelector = () => askDialog<AddressLocation>(LocationSelector, { title: res('LOC.TITLE') })

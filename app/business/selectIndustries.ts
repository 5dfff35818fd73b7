import type { ServiceType } from '../controls/search/offeredServiceService'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import ServiceCheckList from './ServiceCheckList.vue'

interface Request {
  selectedServices?: { id?: number | null }[] | null
  add: (trade: ServiceType) => Promise<unknown>
  drop: (trade: ServiceType) => Promise<unknown>
}

/** Lets the user tick trades. Each change is saved at once by `add` or `drop`. */
export function selectIndustries({ selectedServices, add, drop }: Request) {
  askDialog(ServiceCheckList, {
    title: res('QV.ADDDROPINDUSTRIES'), closeLabel: 'QV.CLOSE',
    props: { chosen: selectedServices, onChange: (trade: ServiceType, isChosen: boolean) => (isChosen ? add : drop)(trade) },
  })
}

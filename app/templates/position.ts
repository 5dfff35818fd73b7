import { reactive } from 'vue'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { allElements, pathTo } from '../../model/forms/elementTree'
import { ElementType } from '../../model/forms/elementType'
import type { FormElement } from '../../model/forms/formElement'
import { getGPSLocation } from '../controls/maps/gpsLocation'
import { underWait } from '../core/dialogs/waits'
import { on } from '../core/events'
import type { FormProps } from './formContext'

/** Elements whose position is being determined. */
export const capturing = reactive(new Set<FormElement>())

/** Stores the device's position as the answer of these elements of a form, or `false` if it can't be determined. */
export async function captureGPS(form: FormProps, elements: FormElement[], changed: (element: FormElement) => unknown) {
  elements.forEach((element) => capturing.add(element))
  // A failed request is treated like a refused position: the answer is `false`.
  const found = await getGPSLocation().catch(() => undefined)
  for (const asked of elements) {
    // If the document was loaded again meanwhile, the question is another object.
    const element = pathTo(form.element, asked)?.at(-1) ?? asked
    Object.assign(element, found ? { value: true, latitude: found.lat, longitude: found.lng } : { value: false })
    capturing.delete(asked)
    await changed(element)
  }
}

const workStatuses = [ProjectStatus.InProgress, ProjectStatus.Done]

/** When a job begins or ends, answers its automatic position questions. underWait() delays the new status until they are stored. */
export function capturePositions(form: FormProps) {
  on('projectstatus', ({ oldStatus, newStatus }) => {
    const due = allElements(form.element).filter(({ __type, auto, value }) => __type === ElementType.GPSLocation && auto && !value)
    if (!workStatuses.includes(newStatus) || !due.length) return
    const capture = () => captureGPS(form, due, (element) => form.onChange?.(element))
    if (oldStatus === ProjectStatus.Done) capture()
    else underWait(capture)
  })
}

import { effectScope, reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import { ProjectStatus } from '../../model/documents/projectStatus'
import { ElementType } from '../../model/forms/elementType'
import type { FormElement } from '../../model/forms/formElement'
import { deepClone } from '../../model/objects'
import { onReady } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { capturePositions } from './position'

const getGPSLocation = vi.hoisted(() => vi.fn())
vi.mock('../controls/maps/gpsLocation', () => ({ getGPSLocation }))

test('when a job begins, its new status waits until the position is stored', async () => {
  const place = (more: Partial<FormElement>): FormElement => ({ __type: ElementType.GPSLocation, ...more })
  const children = [place({ id: 1, auto: true }), place({ id: 2 }), place({ id: 3, auto: true, value: true })]
  const form = reactive({ element: { __type: ElementType.Form, children } as FormElement })
  // Meanwhile, the page loads the job again, with answers of others.
  getGPSLocation.mockImplementation(async () => {
    form.element = deepClone(form.element)
    return { lat: 45.4, lng: -75.7 }
  })
  let stored = () => {}
  const onChange = vi.fn(() => new Promise<void>((done) => { stored = done }))
  const scope = effectScope()
  scope.run(() => capturePositions(Object.assign(form, { onChange })))

  broadcast('projectstatus', { oldStatus: ProjectStatus.Draft, newStatus: ProjectStatus.Todo })
  expect(getGPSLocation).not.toHaveBeenCalled()
  broadcast('projectstatus', { oldStatus: ProjectStatus.Todo, newStatus: ProjectStatus.InProgress })
  const move = vi.fn()
  onReady(move)
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledOnce())
  expect(form.element.children).toMatchObject([{ value: true, latitude: 45.4, longitude: -75.7 }, {}, {}])
  expect(form.element.children![1].value).toBeUndefined()
  expect(move).not.toHaveBeenCalled()
  stored()
  await vi.waitFor(() => expect(move).toHaveBeenCalled())
  scope.stop()
})

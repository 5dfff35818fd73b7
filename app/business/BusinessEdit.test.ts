// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { createApp, h, type Component } from 'vue'
import * as upload from '../attachments/upload'
import { nativeBridge } from '../core/device/nativeBridge'
import BusinessEdit from './BusinessEdit.vue'

test('in the phone app, the logo is chosen from the pictures of the phone', () => {
  vi.spyOn(nativeBridge, 'isApp').mockReturnValue(true)
  const send = vi.spyOn(upload, 'sendFromPhone').mockReturnValue(undefined)
  const page = document.createElement('div')
  createApp(() => h(BusinessEdit as Component, { view: { business: {}, user: {} } })).mount(page)
  page.querySelector<HTMLElement>('.logo .bd-btn')!.click()
  expect(send).toHaveBeenCalledWith('uploadPicture', expect.anything())
})

// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, reactive } from 'vue'
import Image from './Image.vue'

test('a picture that fails is replaced by another one, and an error is emitted only if both fail', async () => {
  const onError = vi.fn()
  const props = reactive({ src: '/roof.jpg', fallbackSrc: '/house.svg', alt: '', onError })
  const page = document.createElement('div')
  createApp(() => h(Image, props)).mount(page)
  const image = page.querySelector('img')!
  const fail = () => {
    image.dispatchEvent(new Event('error'))
    return nextTick()
  }

  await fail()
  expect([image.getAttribute('src'), onError.mock.calls.length]).toEqual(['/house.svg', 0])
  await fail()
  expect(onError).toHaveBeenCalledOnce()

  props.src = '/porch.jpg'
  await nextTick()
  expect(image.getAttribute('src')).toBe('/porch.jpg')
})

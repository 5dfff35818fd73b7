import { effectScope } from 'vue'
import { expect, test } from 'vitest'
import { navigateTo } from '../navigation/navigation'
import { router } from '../navigation/router'
import { useScreen } from '../navigation/screen'
import { editedRecord } from './editedRecord'

test('a response changes the address only while the screen of the record is shown', async () => {
  const ways: string[] = []
  router.beforeEach(({ path }) => {
    ways.push(path)
    return false
  })
  const gone = { status: 404, config: { url: 'client/7' } }
  const get = async (id: number) => (id === 7 ? Promise.reject(gone) : id === 6 ? undefined : { id })
  const service = { get, create: async () => ({ id: 8 }), update: async () => ({}) }
  for (const [id, way] of [[7, '/404'], [6, '/404'], [undefined, '/client/8'], [9, '/clients']] as const) {
    for (const isLeft of [false, true]) {
      const scope = effectScope()
      const record = scope.run(() => {
        const back = useScreen({ back: () => navigateTo('/clients') })
        return editedRecord(service as never, { path: '/client', id, back, draft: {} })
      })!
      if (id === 9) record.saveAndLeave()
      if (isLeft) scope.stop()
      await new Promise((done) => setTimeout(done))
      expect(ways.splice(0)).toEqual(isLeft ? [] : [way])
    }
  }
})

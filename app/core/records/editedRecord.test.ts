import { effectScope } from 'vue'
import { expect, test } from 'vitest'
import { router } from '../navigation/router'
import { editedRecord } from './editedRecord'

test('an answer leads somewhere while its screen is there, and nowhere once the user has gone back', async () => {
  const ways: string[] = []
  router.beforeEach(({ path }) => {
    ways.push(path)
    return false
  })
  const gone = { status: 404, config: { url: 'client/7' } }
  for (const [id, way] of [[7, '/404'], [undefined, '/client/8']] as const) {
    for (const isLeft of [false, true]) {
      const scope = effectScope()
      const answer = async () => (id ? Promise.reject(gone) : { id: 8 })
      scope.run(() => editedRecord({ get: answer, create: answer } as never, { path: '/client', id, back() {}, draft: {} }))
      if (isLeft) scope.stop()
      await new Promise((done) => setTimeout(done))
      expect(ways.splice(0)).toEqual(isLeft ? [] : [way])
    }
  }
})

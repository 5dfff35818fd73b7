import { expect, test, vi } from 'vitest'
import { ElementType } from '../../model/forms/elementType'
import { projectService } from '../documents/projectService'
import { addToProject } from './addToProject'

test('a template whose first attempt lost its response is added once, with the newest answers', async () => {
  const stored: unknown[] = []
  const known = new Map<string, number>()
  let isLost = true
  vi.spyOn(projectService, 'projectMerge').mockImplementation(async (_, { design }, elementId, key) => {
    const { value } = design!.children![0]
    if (elementId) stored[Number(elementId) - 1] = value
    else if (!known.has(key!)) known.set(key!, stored.push(value))
    if (isLost) throw { status: -1 }
    return { element: design!, elementId: Number(elementId ?? known.get(key!)) }
  })
  const width = { __type: ElementType.Numeric, name: 'Width', value: 4 }
  const template = { id: 9, design: { __type: ElementType.Form, name: 'Roof', children: [width] } }
  await addToProject({ id: 7 }, template)
  isLost = false
  width.value = 5
  expect(await addToProject({ id: 7 }, template)).toMatchObject({ elementId: 1 })
  expect(stored).toEqual([5])
})

import { reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import type { Project } from '../../model/documents/project'
import { ElementType } from '../../model/forms/elementType'
import { formService, type Calculation } from './formService'
import { calculated, silentRebuild } from './silentRebuild'

function template() {
  const answers: { sent: Project, answer: (change: (design: NonNullable<Project['design']>) => void, cost: number) => void, fail: () => void }[] = []
  vi.spyOn(formService, 'calculate').mockImplementation((sent) => new Promise<Calculation>((done, fail) => {
    const answer = (change: (design: NonNullable<Project['design']>) => void, estimatedCost: number) => {
      const design = structuredClone(sent.design!)
      change(design)
      done({ design, estimatedCost, items: [] })
    }
    answers.push({ sent, answer, fail: () => fail({ status: 400, data: { errorMsg: 'Line 3' } }) })
  }))
  const ask = (name: string) => ({ id: 0, __type: ElementType.Numeric, name, value: null as number | null })
  const project: Project = reactive({ id: -1, design: { __type: ElementType.Form, children: [ask('Width'), ask('Depth'), ask('Height')] } })
  return { project, answers, questions: project.design!.children! }
}

test('answers typed during a calculation are kept, and start only one more calculation', async () => {
  const { project, answers, questions } = template()
  const first = silentRebuild(-1, project)
  questions[0].value = 4
  expect(silentRebuild(-1, project)).toBe(first)
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  expect(answers[0].sent.design!.children![0].value).toBe(4)
  const [second, third] = [silentRebuild(-1, project), silentRebuild(-1, project)]
  questions[1].value = 5
  questions.splice(0, 1)
  answers[0].answer((design) => Object.assign(design.children![2], { name: 'Height in feet' }), 10)
  expect(await first).toMatchObject({ estimatedCost: 10 })
  expect(project).toMatchObject({ priceDirty: true, design: { children: [{ name: 'Depth', value: 5 }, { name: 'Height in feet' }] } })

  await vi.waitFor(() => expect(answers).toHaveLength(2))
  expect(answers[1].sent.design!.children).toHaveLength(2)
  const isOver = vi.fn()
  calculated(project).then(isOver)
  answers[1].answer(() => {}, 20)
  expect([await second, await third]).toMatchObject([{ estimatedCost: 20 }, { estimatedCost: 20 }])
  await vi.waitFor(() => expect(isOver).toHaveBeenCalled())
  expect(project).toMatchObject({ priceDirty: false, estimatedCost: 20 })
})

test('a failed calculation returns the error and keeps the last lines, and the next one still runs', async () => {
  const { project, answers } = template()
  project.items = [{ name: 'Board' }]
  const failed = silentRebuild(-1, project)
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  const next = silentRebuild(-1, project)
  answers[0].fail()
  await expect(failed).rejects.toMatchObject({ data: { errorMsg: 'Line 3' } })
  expect(project.items).toHaveLength(1)
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  answers[1].answer(() => {}, 1)
  await next
  expect(project.priceDirty).toBe(false)
})

import { expect, test, vi } from 'vitest'
import { authPersistence } from '../core/device/authPersistence'
import { getTeamMembersPopupItems } from './memberMenu'
import { storeGroup } from './storeGroup'
import { deserializeTeamMember, getTeamMemberAssigneeModel, serializeTeamMember, type Assigned } from './teamMembers'
import { teamService } from './teamService'

const [ann, bob, crew] = [{ userId: '1' }, { userId: '2' }, { userId: null, groupId: 7, isAGroup: true }]

test.each<[string, Assigned, object | undefined]>([
  ['a member, whose id can be a number or a text', { assignee: 2, userId: 1 }, bob],
  ['a team', { assigneeGroupId: 7, userId: 1 }, crew],
  ['its owner, if it has no assignee', { userId: 2 }, bob],
  ['the current user, if it is new', {}, ann],
  ['nobody in the list, if the member has left', { assignee: 9, userId: 1 }, undefined],
  ['nobody in the list, if the group was made for it alone', { assigneeGroupId: 8 }, undefined],
])('a record is assigned to %s', (_, record, expected) => {
  authPersistence.setUserId('1')
  const before = { ...record }
  expect(getTeamMemberAssigneeModel([ann, bob, crew], record)).toBe(expected)
  expect(record).toEqual(before)
})

test.each([['5:', '5:'], [':7', ':7'], ['', undefined], [':', undefined], ['1:2:3', undefined]])('the stored choice "%s" is read as %s', (text, again) => {
  const choice = deserializeTeamMember(text)
  expect(choice && serializeTeamMember(choice)).toBe(again)
})

test('choosing a member or team replaces the previous choice, and "Everyone" clears it', async () => {
  vi.spyOn(teamService, 'getTeamMembers').mockResolvedValue([{ ...ann, userName: 'Ann' }, { ...crew, userName: 'Roof crew' }])
  const record: Assigned = {}
  const items = await getTeamMembersPopupItems({ profileCode: 'job', includeEveryone: true }, () => record)
  const chosen = () => items.findIndex(({ selected }) => selected!())
  const seen: unknown[] = [chosen()]
  for (const index of [1, 2, 0]) {
    items[index].callback!()
    seen.push([chosen(), record.assignee, record.assigneeGroupId])
  }
  expect(seen).toEqual([0, [1, '1', null], [2, null, 7], [0, null, null]])
  vi.mocked(teamService.getTeamMembers).mockResolvedValue([])
  expect(await getTeamMembersPopupItems({ includeEveryone: true }, () => record)).toEqual([])
})

test('one person or a whole team needs no new group; other selections get one group, also after a failed attempt', async () => {
  const add = vi.spyOn(teamService, 'addGroup').mockResolvedValue({ id: 30 })
  vi.spyOn(teamService, 'getUserGroup').mockResolvedValueOnce({ id: 30 }).mockResolvedValue({ id: 30, items: [{ ...ann, id: 30, groupId: 30 }] })
  const link = vi.spyOn(teamService, 'addUserGroup').mockResolvedValueOnce().mockRejectedValueOnce(new Error('lost')).mockResolvedValue()
  const store = storeGroup({}, { projectId: 4 })
  expect(await store([bob])).toEqual({ items: [bob] })
  expect(await store([bob], { ...crew, teamUsers: [bob] })).toMatchObject({ id: 7 })
  expect(await store([ann, bob], { ...crew, teamUsers: [bob, ann] })).toMatchObject({ id: 7 })
  expect(add).not.toHaveBeenCalled()

  await expect(store([ann, bob], { ...crew, teamUsers: [bob] })).rejects.toThrow('lost')
  expect(await store([ann, bob])).toMatchObject({ id: 30, items: [ann, bob] })
  expect(add.mock.calls.map(([group]) => group)).toEqual([{ isVisible: false, projectId: 4 }])
  expect(link.mock.calls.map(([{ userId }]) => userId)).toEqual(['1', '2', '2'])
})

test('saving a team keeps what a colleague has changed meanwhile', async () => {
  const [cleo, dan, eve] = [{ userId: '3' }, { userId: '4' }, { userId: '5' }]
  // The colleague has removed Ann and added Eve.
  vi.spyOn(teamService, 'getUserGroup').mockResolvedValue({ id: 30, items: [bob, cleo, eve].map((member) => ({ ...member, id: 30, groupId: 30 })) })
  const add = vi.spyOn(teamService, 'addUserGroup').mockClear().mockResolvedValue()
  const remove = vi.spyOn(teamService, 'removeUserGroup').mockResolvedValue()
  await storeGroup({ id: 30, items: [ann, bob, cleo] })([ann, cleo, dan])
  expect([add, remove].map(({ mock }) => mock.calls.map(([{ userId }]) => userId))).toEqual([['4'], ['2']])
})

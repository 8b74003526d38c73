import { expect, test } from 'vitest'
import type { Message } from '../../../types'
import { buildMemberIdentity } from './identity'
import { buildMemberRoomPromptContext } from './promptContext'
import { compressMemberRoomMessages } from './roomMemory'
import { buildLinkedTaskUpdateMessage } from './taskUpdates'

const said = (texts: string[]): Message[] =>
  texts.map((text, index) => ({ id: `m${index}`, role: 'user', text, createdAt: index }))

test.each([
  ['TBD', true, 'Not defined yet.'],
  ['', true, 'Not defined yet.'],
  ['TBD', false, 'TBD'],
  ['', false, 'Mission unavailable.'],
])('the mission "%s", known %s, reads "%s"', (mission, missionKnown, read) => {
  expect(buildMemberIdentity({ member: { mission, missionKnown } })).toMatchObject({
    mission: read,
    setupMode: missionKnown,
  })
})

test('a room without a record still knows its member, its memory and its tasks', () => {
  const context = {
    teamMember: 'growth_lead',
    compressedBrief: 'Likes beans.',
    compactedTurns: 4,
    linkedTasks: [{ taskId: 'a', title: 'A' }],
  }
  const prompt = buildMemberRoomPromptContext({
    context,
    messages: said(['first', 'left out', '']),
    omitMessageIds: ['m1'],
  })
  expect(prompt).toMatch(
    /Canonical room: growth lead \(growth_lead\)\..*from 4 earlier turns\):\nLikes beans\..*attached: 1 task\./s,
  )
  expect(prompt).toMatch(/room memory:\n- user: first$/)
})

test('a long room keeps its work and its last fourteen behind one summary', () => {
  const messages = said([
    ...Array(15).fill('chat '.repeat(400)),
    'the goal is beans',
    ...Array(14).fill('ok'),
  ])
  const [summary, ...kept] = compressMemberRoomMessages('a/b', messages)
  expect(summary).toMatchObject({ id: 'member_room_compressed_a_b_30', statusLabel: 'Compacted' })
  expect(kept).toEqual(messages.slice(15))
})

test.each([
  ['failed', '', /^The work stopped before finishing\.\nNext: retry/],
  ['blocked', 'thinking: hm\nWhich bed?', /continue\.\n\nWhich bed\?$/],
  ['done', 'Sown.', /^The work finished\.\nSown\./],
  ['failed', 'Sign in to Nuvro first.', /^Sign in to Nuvro first\.$/],
])('a task that is %s tells its room', (status, taskReply, words) => {
  const update = buildLinkedTaskUpdateMessage({
    linkedTaskThreadId: 't',
    updatedTask: { taskId: 'a', title: 'A', status },
    taskReply,
  })
  expect(update.text).toMatch(words)
})

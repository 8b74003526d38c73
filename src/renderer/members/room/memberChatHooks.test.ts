import { expect, test } from 'vitest'
import { createFakeMain } from '../../../../test/page/fakeMain'
import { teamWindow } from '../../../../test/page/teamWindow'
import { aMember } from '../../../../test/support/teamHub'
import type { Backend } from '../../../types'
import { createChats } from '../../chat/model'
import type { Workbench } from '../../frame'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { memberChatHooks } from './memberChatHooks'

test.each<[Backend, string[]]>([
  ['claude', ['I earn 4,000']],
  ['home', []],
])('of what is said to a teammate on %s, the run that waits for it hears %j', async (backend, heard) => {
  const told: string[] = []
  const alwaysOn = { on: true, pausedReason: 'asks something' } as never
  const window = teamWindow({
    listProjectTeam: async () => [aMember('ada', { alwaysOn })],
    async writeMemberFeedbackInbox({ text }) {
      told.push(text)
      return { ok: true, wrote: true, path: '', line: '' }
    },
  })
  const chats = createChats(createFakeMain().openWindow(1))
  const threadId = chats.newThread('p', { teamMember: 'ada' }, [], { engine: { backend } })
  const workbench = { ...window, chats } as unknown as Workbench
  await teamPanelOf(workbench).loadProjectTeam('p')
  const userText = 'I earn 4,000'
  const turn = { projectId: 'p', threadId, context: { teamMember: 'ada' }, userText, request: userText }
  await memberChatHooks(workbench).turnSaved!({ ...turn, history: [], text: 'Noted.' })
  chats.close()
  expect(told).toEqual(heard)
})

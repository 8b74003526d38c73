import { expect, test } from 'vitest'
import { teamWindow } from '../../../../test/page/teamWindow'
import { aMember } from '../../../../test/support/teamHub'
import type { Workbench } from '../../frame'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { memberChatHooks } from './memberChatHooks'

test.each([
  [false, ['I earn 4,000']],
  [true, []],
])(
  'of what stays on this computer (%s), the run that waits for an answer hears %j',
  async (staysOnDevice, heard) => {
    const passedOn: string[] = []
    const alwaysOn = { on: true, pausedReason: 'asks something' } as never
    const window = teamWindow({
      listProjectTeam: async () => [aMember('ada', { alwaysOn })],
      async writeMemberFeedbackInbox({ text }) {
        passedOn.push(text)
        return { ok: true, wrote: true, path: '', line: '' }
      },
    })
    const workbench = window as unknown as Workbench
    await teamPanelOf(workbench).loadProjectTeam('p')
    const userText = 'I earn 4,000'
    const turn = {
      projectId: 'p',
      threadId: 't',
      context: { teamMember: 'ada' },
      userText,
      request: userText,
    }
    await memberChatHooks(workbench).turnSaved!({ ...turn, history: [], text: 'Noted.', staysOnDevice })
    expect(passedOn).toEqual(heard)
  },
)

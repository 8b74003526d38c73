import { Radio } from 'lucide-react'
import { type Contribution, SidebarNavRow, useWorkbench } from '../../frame'
import { lazyView } from '../../ui'
import { answerInTeamChat } from './teamChatAnswers'

export const contribution: Contribution = {
  panels: [
    {
      id: 'commander',
      title: 'Commander',
      width: { preferred: 420, min: 324 },
      Content: lazyView(async () => (await import('./CommanderPanel')).CommanderPanel),
    },
  ],
  sidebarNav: [CommanderRow],
  commands: [{ label: 'Talk to Commander', Icon: Radio, run: ({ panels }) => panels.open('commander') }],
  chatHooks: workbench => ({
    takeMessage: message => answerInTeamChat(workbench, message),
    async turnSaved(turn) {
      if (turn.taskContext)
        await (await import('../memberRoom/roomUpdates')).roomUpdatesOf(workbench).report(turn)
    },
  }),
}

function CommanderRow() {
  const { panels } = useWorkbench()
  return (
    <SidebarNavRow
      icon={<Radio />}
      label="Commander"
      navKey="commander"
      onClick={() => panels.toggle('commander')}
    />
  )
}

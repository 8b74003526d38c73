import { Presentation } from 'lucide-react'
import { hasLocalShell } from '../../chat/prompts/localShell'
import type { Contribution } from '../../frame'
import { windowStorage } from '../../windowStorage'
import { whiteboardTurnContext } from './turnContext'

export const contribution: Contribution = {
  commands: [
    {
      label: 'Open Whiteboard',
      Icon: Presentation,
      run: async workbench => (await import('./whiteboard')).whiteboardOf(workbench).launchPindrellAction(),
    },
  ],
  chatHooks: workbench => ({
    noteFor: ({ projectId, threadId, userText }) =>
      whiteboardTurnContext({
        bridge: workbench.bridge,
        storage: windowStorage,
        project: workbench.projects.find(projectId),
        projectId,
        message: userText,
        browserVisible: workbench.navigation.state.getState().place.panels.includes('browser'),
        local: hasLocalShell(workbench, threadId),
      }),
  }),
}

import { Presentation } from 'lucide-react'
import { hasLocalShell, withTurnNote } from '../../chat/prompts/turnNotes'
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
    surroundPrompt: (prompt, { projectId, threadId, userText }) =>
      withTurnNote(prompt, () =>
        whiteboardTurnContext({
          bridge: workbench.bridge,
          storage: windowStorage,
          project: workbench.projects.find(projectId),
          projectId,
          message: userText,
          browserVisible: workbench.navigation.state.getState().place.panels.includes('browser'),
          local: hasLocalShell(workbench, threadId),
        }),
      ),
  }),
}

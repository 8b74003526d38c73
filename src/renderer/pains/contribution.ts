import { accountOf } from '../account/accountOf'
import type { Contribution } from '../frame'
import { lazyView } from '../ui'
import { problemRequestFromText } from './problemRequest'

export const contribution: Contribution = {
  messageCards: [
    {
      isFor: ({ meta }) => meta?.nativeProblemRun?.kind === 'app',
      Card: lazyView(async () => (await import('./AppBuildCard')).AppBuildCard),
      replacesText: true,
    },
  ],
  chatHooks: workbench => ({
    takeMessage(message) {
      const { modelText, taskContext, redo } = message.options
      // Only for messages that the person has just written.
      if (modelText || taskContext || redo) return undefined
      const { config } = accountOf(workbench).state.getState()
      const request = problemRequestFromText(message.text, config?.internalBuild)
      return (
        request &&
        import('./answerRequest').then(({ answerRequest }) => answerRequest(workbench, message, request))
      )
    },
  }),
  start: workbench => void import('./followRuns').then(({ followRuns }) => followRuns(workbench)),
}

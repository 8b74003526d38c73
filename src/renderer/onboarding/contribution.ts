import type { Contribution } from '../frame'
import { followNewEngine } from './answeringEngine'
import { sendQueuedAfterSignIn } from './signInQueue/signInQueue'
import { talkFirstHooks } from './talkFirstShell'

export const contribution: Contribution = {
  chatHooks: talkFirstHooks,
  start(workbench) {
    sendQueuedAfterSignIn(workbench)
    followNewEngine(workbench)
  },
}

import type { Contribution } from '../frame'
import { sendQueuedAfterSignIn } from './signInQueue/signInQueue'
import { talkFirstHooks } from './talkFirstShell'

export const contribution: Contribution = {
  chatHooks: talkFirstHooks,
  start: sendQueuedAfterSignIn,
}

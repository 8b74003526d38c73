import type { Contribution } from '../frame'
import { taskChatHooks } from './chatHooks'

export const contribution: Contribution = { chatHooks: taskChatHooks }

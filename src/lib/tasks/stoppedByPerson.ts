/** What the person stops has failed for the tool, which keeps no other word for it. Pages may import this. */
import type { TaskProjectionTask } from '../../types'
import { listOf, timestampOf, trimmedTextOf } from '../base/json/fields'

export const CLEARED_NOTE = 'Cleared from Plan.'
export const STOPPED_NOTE = 'Stopped from Team.'

/** Unless somebody has taken the task up again since. Other failures wait for a decision. */
export const isStoppedByPerson = ({ status, messages, claimed_at }: TaskProjectionTask): boolean =>
  trimmedTextOf(status).toLowerCase() === 'failed' &&
  listOf(messages).some(
    message =>
      message?.actor === 'human' &&
      [CLEARED_NOTE, STOPPED_NOTE].includes(message.content) &&
      timestampOf(claimed_at) <= timestampOf(message.created_at),
  )

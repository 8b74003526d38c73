/** The Commander's chat as an engine reads it. */
import type { RoomMessageMeta } from '../../../../types'
import { sortedBy } from '../../../base/lists'
import { anyOf } from '../../commands/commandWords'
import type { CommanderSelection } from '../routeLabel'
import { cut, TASK_CODE } from '../text'
import { foldToBudget, listed, OLDER_WORK_NOTE } from './foldToBudget'

export interface CommanderMessage {
  id: string
  role: 'user' | 'assistant'
  text: string
  createdAt: number
  meta?: CommanderMessageMeta
}

export interface CommanderMessageMeta extends RoomMessageMeta {
  /** A line that can be sent again. */
  cutOff?: CommanderLine
}

/** What the person has typed, and what was selected then. */
export interface CommanderLine {
  text: string
  selection: CommanderSelection
}

const SUMMARY_ID = 'commander_compressed_'
const SUMMARY_HEAD = 'Commander context compressed by token budget.'
const WORK_WORDS = anyOf(
  'decision:[\\s*]*(?:next|wait|ask|stop)|proof|state|action|next|needs input|voice handoff|loop supervisor',
  'task thread owns|receipt|needs you|failed|stopped|queued|running child worker',
)

const isSummary = ({ id, text }: CommanderMessage) =>
  id.startsWith(SUMMARY_ID) || text.startsWith(SUMMARY_HEAD)

const isWork = (message: CommanderMessage) => {
  const { text, meta: { supervisorDecision, taskId, taskRef } = {} } = message
  return (
    Boolean(supervisorDecision || taskId || taskRef) ||
    isSummary(message) ||
    TASK_CODE.test(text) ||
    WORK_WORDS.test(text)
  )
}

export const compressTeamCommanderMessages = (
  threadKey: string,
  messages: readonly CommanderMessage[],
  budget = 6000,
  tail = 12,
): readonly CommanderMessage[] =>
  foldToBudget(messages, {
    budget,
    tail,
    textOf: ({ text }) => text,
    isWork,
    withSummary: (kept, folded) =>
      sortedBy([summaryOf(threadKey, folded), ...kept], ({ createdAt }) => createdAt),
  })

export const formatTeamCommanderTranscriptForPrompt = (
  threadKey: string,
  messages: readonly CommanderMessage[],
): string =>
  compressTeamCommanderMessages(threadKey, messages, 3200)
    .map(({ role, text }) => `${role === 'user' ? 'User' : 'Commander'}: ${text}`)
    .join('\n') || 'No prior Commander messages.'

function summaryOf(threadKey: string, folded: CommanderMessage[]): CommanderMessage {
  const [from, to] = [folded[0]?.createdAt, folded.at(-1)?.createdAt]
  const asks = folded.flatMap(({ role, text }) => (role === 'user' && cut(text, 120)) || [])
  const createdAt = from || Date.now()
  const text = [
    SUMMARY_HEAD,
    `Older messages compressed: ${folded.length}.`,
    ...(from && to
      ? [`Compressed window: ${new Date(from).toISOString()} -> ${new Date(to).toISOString()}.`]
      : []),
    ...listed('Recent older asks:', asks.slice(-4)),
    OLDER_WORK_NOTE,
  ].join('\n')
  return { id: `${SUMMARY_ID}${threadKey}_${createdAt}`, role: 'assistant', text, createdAt }
}

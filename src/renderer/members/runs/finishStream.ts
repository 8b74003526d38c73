/** How the live message of a run ends when no event will end it any more, as after a reload or a quit. */
import { endedCardFields } from '../../../lib/members/workCard/endedCard'
import { isInFlight } from '../../../lib/members/workCard/labels'
import { reduceMemberWorkCard } from '../../../lib/members/workCard/workCard'
import type { Message } from '../../../types'
import type { Workbench } from '../../frame'

const LOST = 'This run stopped without reporting back.'

/** The main process ends those with `memberRun`. */
const isOwnLiveMessage = ({ pending, meta }: Message): boolean =>
  pending === true && meta?.kind === 'member_stream' && !meta.memberRun

export const hasEnded = (message: Message): boolean =>
  isOwnLiveMessage(message) && (message.meta?.final === true || !isInFlight(message.meta?.memberWorkCard))

export function finishMemberStreamMessage(message: Message): Message {
  const known = message.meta?.memberWorkCard
  const isLost = !hasEnded(message)
  const card = isLost ? reduceMemberWorkCard(known, { type: 'error', error: LOST }) : known
  const statusLabel = (!isLost && message.statusLabel) || (card?.status === 'done' ? 'Done' : 'Stopped')
  return { origin: 'task', ...message, ...endedCardFields(card, statusLabel, card?.result || message.text) }
}

/** Ends the live messages of a chat whose member neither ticks nor loops. While that can't be told, they stay. */
export async function settleLostRuns(
  { bridge, chats, projects }: Pick<Workbench, 'bridge' | 'chats' | 'projects'>,
  { projectId, threadId, slug }: { projectId: string; threadId: string; slug: string },
): Promise<void> {
  const path = projects.find(projectId)?.path
  const live = chats.state.getState().messagesByThread[threadId]?.filter(isOwnLiveMessage) ?? []
  if (!path || live.length === 0) return
  const [tick, loop] = await Promise.all([
    bridge.getMemberOperateStatus(path, slug),
    bridge.getProjectMemberLoopStatus(path, slug),
  ])
  if (!tick.ok || !loop.ok || tick.running || loop.loopStatus?.running) return
  // A message that has changed has had news.
  await chats.editMessages(projectId, threadId, messages =>
    messages.map(message => (live.includes(message) ? finishMemberStreamMessage(message) : message)),
  )
}

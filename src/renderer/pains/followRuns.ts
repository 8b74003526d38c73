/** Updates the messages of runs in the chats that this window has read. Other chats are updated when they are read. */
import { hasEnded } from '../../lib/pains/fixRuns/stages'
import type { Message, NativeProblemRun } from '../../types'
import type { Workbench } from '../frame'
import { runMessageIn, upsertProblemRunMessage } from './runMessage'

export function followRuns(workbench: Workbench): void {
  const { bridge, chats } = workbench
  bridge.onProblemLoopEvent(run => showRun(workbench, run))

  async function catchUp(threadId: string, messages: Message[]): Promise<void> {
    const open = messages.flatMap(({ meta }) => meta?.nativeProblemRun ?? []).filter(run => !hasEnded(run))
    if (open.length === 0) return
    const { runs } = await bridge.listProblemLoops({ sourceThreadId: threadId })
    for (const run of runs)
      if (open.some(({ runId }) => runId === run.runId))
        showRun(workbench, { ...run, sourceThreadId: threadId })
  }

  function noteRead(read: Record<string, Message[]>, before: Record<string, Message[]>): void {
    if (read === before) return
    // After a failure, the run's next event repeats the change.
    for (const [threadId, messages] of Object.entries(read))
      if (!before[threadId]) catchUp(threadId, messages).catch(() => {})
  }

  noteRead(chats.state.getState().messagesByThread, {})
  chats.state.subscribe((now, before) => noteRead(now.messagesByThread, before.messagesByThread))
}

export function showRun({ bridge, chats }: Workbench, run: NativeProblemRun): void {
  const { sourceThreadId: threadId = '', runId } = run
  const { messagesByThread, threadsByProject } = chats.state.getState()
  const known = messagesByThread[threadId]
  const messages = known && upsertProblemRunMessage(known, run)
  if (!messages || messages === known) return
  chats.state.setState({ messagesByThread: { ...messagesByThread, [threadId]: messages } })

  // Saving would restore a chat that was deleted meanwhile, which no list contains.
  const projectId = Object.keys(threadsByProject).find(id =>
    threadsByProject[id]?.some(({ id }) => id === threadId),
  )
  // An unsaved change is repeated when the chat is read next.
  if (projectId)
    bridge.upsertThreadMessage(projectId, threadId, runMessageIn(messages, runId)!).catch(() => {})
}

/** What the person writes while a turn runs. It goes into that turn if the engine can take it, else it is the next one. */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../../bridge/page'
import type { Message } from '../../../../types'
import type { ChatState, QueuedFollowUp, SendOptions } from '../chatState'
import { withMember, without, withoutMember } from '../records'
import type { Threads } from '../threads'

export interface FollowUpsNeeds {
  state: StoreApi<ChatState>
  bridge: Partial<Bridge> | undefined
  threads: Pick<Threads, 'projectOf' | 'persistThread'>
  /** Adds a message of the person's to a chat. */
  addUserMessage: (threadId: string, content: Pick<Message, 'text' | 'commandCard'>) => void
  /** Sends the follow-ups of an idle chat as one turn. */
  sendNext: (threadId: string, projectId: string, followUp: QueuedFollowUp) => Promise<unknown>
  /** Hands the final text of a running turn to someone else, too. */
  onResult: (requestId: string, callback: (text: string) => void) => void
}

export function createFollowUps({
  state,
  bridge,
  threads,
  addUserMessage,
  sendNext,
  onResult,
}: FollowUpsNeeds) {
  const queueOf = (threadId: string) => state.getState().queuedByThread[threadId] ?? []

  function setQueue(threadId: string, queue: QueuedFollowUp[]): void {
    state.setState(({ queuedByThread }) => ({
      queuedByThread:
        queue.length > 0 ? { ...queuedByThread, [threadId]: queue } : without(queuedByThread, threadId),
    }))
  }

  function flush(threadId: string): void {
    const queue = queueOf(threadId)
    const merged = mergeQueuedFollowUps(queue)
    const { runningThreads } = state.getState()
    const projectId = merged?.options.personDeskTarget?.projectId ?? threads.projectOf(threadId)
    if (!merged || !projectId || runningThreads.has(threadId)) return
    setQueue(threadId, [])
    // What couldn't be sent waits on, in sight of the person.
    sendNext(threadId, projectId, merged).catch(() => setQueue(threadId, [...queue, ...queueOf(threadId)]))
  }

  async function steerQueuedFollowUps(threadId: string): Promise<void> {
    const { runningThreads, steeringThreads, requestIdByThread } = state.getState()
    const queue = queueOf(threadId)
    const merged = mergeQueuedFollowUps(queue)
    if (!merged || steeringThreads.has(threadId)) return
    const requestId = runningThreads.has(threadId) ? requestIdByThread[threadId] : undefined
    if (requestId && bridge?.steerChat && merged.attachments.length === 0) {
      const text = merged.options.modelText ?? merged.text
      state.setState({ steeringThreads: withMember(steeringThreads, threadId) })
      const answer = await bridge.steerChat({ requestId, threadId, text }).catch(() => undefined)
      state.setState(now => ({ steeringThreads: withoutMember(now.steeringThreads, threadId) }))
      if (answer?.ok && answer.mode === 'live') noteSteered(threadId, requestId, queue, merged)
    }
    flush(threadId)
  }

  function noteSteered(
    threadId: string,
    requestId: string,
    steered: readonly QueuedFollowUp[],
    { text, options }: QueuedFollowUp,
  ): void {
    const wereStillQueued = queueOf(threadId).some(followUp => steered.includes(followUp))
    setQueue(
      threadId,
      queueOf(threadId).filter(followUp => !steered.includes(followUp)),
    )
    const { displayText = text, commandCard } = options
    addUserMessage(threadId, { text: displayText, ...(commandCard && { commandCard }) })
    const projectId = threads.projectOf(threadId)
    if (projectId)
      threads
        .persistThread(projectId, threadId)
        .catch(error => console.warn('Could not save the steered message', error))

    const { onBackgroundResult } = options
    if (!onBackgroundResult || !wereStillQueued) return
    if (state.getState().requestIdByThread[threadId] === requestId) onResult(requestId, onBackgroundResult)
    else onBackgroundResult('Sent to the running reply.')
  }

  return {
    queueFollowUp: (threadId: string, followUp: QueuedFollowUp) =>
      setQueue(threadId, [...queueOf(threadId), followUp]),
    cancelQueued: (threadId: string) => setQueue(threadId, []),
    steerQueuedFollowUps,
    flush,
  }
}

/** Several follow-ups as one message. Nothing when all of them are empty. */
export function mergeQueuedFollowUps(
  queue: readonly QueuedFollowUp[],
): (QueuedFollowUp & { count: number }) | undefined {
  const entries = queue.filter(({ text, attachments }) => text.trim() || attachments.length > 0)
  const last = entries.at(-1)
  if (!last) return undefined
  const attachments = entries.flatMap(entry => entry.attachments)
  if (entries.length === 1) return { ...last, attachments, count: 1 }

  const callbacks = entries.flatMap(({ options }) => options.onBackgroundResult ?? [])
  const { displayText: _, modelText: __, onBackgroundResult: ___, ...options } = last.options
  return {
    text: joined(entries.map(({ text }) => text)),
    attachments,
    count: entries.length,
    options: {
      ...options,
      ...joinedOption(entries, 'displayText'),
      ...joinedOption(entries, 'modelText'),
      // Else the others couldn't be carried out.
      ...(options.onlyReads && { onlyReads: entries.every(entry => entry.options.onlyReads) }),
      ...(callbacks.length > 0 && { onBackgroundResult: callEach(callbacks) }),
    },
  }
}

const joined = (texts: string[]) => texts.filter(text => text.trim()).join('\n\n')

const joinedOption = (entries: readonly QueuedFollowUp[], name: 'displayText' | 'modelText'): SendOptions =>
  entries.some(({ options }) => options[name])
    ? { [name]: joined(entries.map(({ text, options }) => options[name] || text)) }
    : {}

const callEach = (callbacks: ((text: string) => void)[]) => (text: string) => {
  for (const callback of callbacks)
    try {
      callback(text)
    } catch (error) {
      console.error('[queued turn result]', error)
    }
}

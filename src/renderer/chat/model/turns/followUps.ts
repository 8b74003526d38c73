/**
 * What the person writes while a turn runs. It goes into that turn if the engine can take it, else it is the next one. As
 * long as it waits, the main process keeps it, too.
 */
import type { StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../../../bridge/page'
import { withMember, without, withoutMember } from '../../../../lib/base/records'
import { HOME_PLAYER_BACKEND } from '../../../../lib/homePlayer/identity'
import { chatOfDraft, draftKeyOf } from '../../../../lib/threads/drafts/draftKey'
import type { ChatDraft, ChatDraftChange, Message, WaitingMessage } from '../../../../types'
import type { ChatState, QueuedFollowUp, SendOptions } from '../chatState'
import type { KeepDraft } from '../drafts/draftKeeping'
import type { Threads } from '../threads'
import { messageIds, newMessageId } from './turn'

export interface FollowUpsNeeds {
  state: StoreApi<ChatState>
  bridge: Pick<Bridge, 'steerChat'>
  threads: Pick<Threads, 'projectOf' | 'persistThread'>
  keepDraft: KeepDraft
  /** Adds a message of the person's to a chat. */
  addUserMessage: (
    threadId: string,
    content: Pick<Message, 'id' | 'joinedIds' | 'text' | 'commandCard'>,
  ) => void
  /** Sends the follow-ups of an idle chat as one turn. */
  sendNext: (threadId: string, projectId: string, followUp: MergedFollowUps) => Promise<unknown>
  /** Hands the final text of a running turn to someone else, too. */
  onResult: (requestId: string, callback: (text: string) => void) => void
}

export function createFollowUps({
  state,
  bridge,
  threads,
  keepDraft,
  addUserMessage,
  sendNext,
  onResult,
}: FollowUpsNeeds) {
  /** Ids of messages that are being sent. */
  const leaving = new Set<string>()
  /** Projects of chats that this window may not have read. */
  const projectIds = new Map<string, string>()

  const queueOf = (threadId: string) => state.getState().queuedByThread[threadId] ?? []
  const projectOf = (threadId: string) => threads.projectOf(threadId) ?? projectIds.get(threadId)

  function setQueue(threadId: string, queue: QueuedFollowUp[]): void {
    const before = queueOf(threadId)
    show(threadId, queue)
    const projectId = projectOf(threadId)
    if (projectId && [...before, ...queue].some(isKept))
      keepDraft({ key: draftKeyOf(projectId, threadId), queued: queue.filter(isKept).map(toKeep) })
  }

  function show(threadId: string, queue: QueuedFollowUp[]): void {
    state.setState(({ queuedByThread }) => ({
      queuedByThread:
        queue.length > 0 ? { ...queuedByThread, [threadId]: queue } : without(queuedByThread, threadId),
    }))
  }

  function takeOut(threadId: string, gone: readonly QueuedFollowUp[]): void {
    const ids = new Set(gone.map(({ id }) => id))
    const queue = queueOf(threadId)
    const left = queue.filter(({ id }) => !ids.has(id))
    if (left.length < queue.length) setQueue(threadId, left)
  }

  /** What may go out by itself, and together: words for the model on this computer never join those for an engine. */
  function readyIn(threadId: string): QueuedFollowUp[] {
    const ready = queueOf(threadId).filter(({ id, isLeftOver }) => !isLeftOver && !leaving.has(id))
    const end = ready.findIndex(followUp => staysOnDevice(followUp) !== staysOnDevice(ready[0]!))
    return end < 0 ? ready : ready.slice(0, end)
  }

  /** No other call sends `queue` during `work`. */
  async function whileLeaving<Outcome>(
    queue: readonly QueuedFollowUp[],
    work: () => Promise<Outcome>,
  ): Promise<Outcome> {
    for (const { id } of queue) leaving.add(id)
    try {
      return await work()
    } finally {
      for (const { id } of queue) leaving.delete(id)
    }
  }

  function flush(threadId: string): void {
    const queue = readyIn(threadId)
    const merged = mergeQueuedFollowUps(queue)
    const projectId = merged?.options.personDeskTarget?.projectId ?? projectOf(threadId)
    if (!merged || !projectId || state.getState().runningThreads.has(threadId)) return
    let isOut = false
    const onAsked = () => {
      isOut = true
      takeOut(threadId, queue)
    }
    const next = { ...merged, options: { ...merged.options, onAsked } }
    whileLeaving(queue, () => sendNext(threadId, projectId, next)).then(
      // An area may have dealt with it without a question in the chat.
      onAsked,
      // What couldn't be sent waits on, in sight of the person.
      () => isOut && setQueue(threadId, [...queue, ...queueOf(threadId)]),
    )
  }

  async function steerQueuedFollowUps(threadId: string): Promise<void> {
    const { runningThreads, steeringThreads, requestIdByThread } = state.getState()
    const queue = readyIn(threadId)
    const merged = mergeQueuedFollowUps(queue)
    if (!merged || steeringThreads.has(threadId)) return
    const requestId = runningThreads.has(threadId) ? requestIdByThread[threadId] : undefined
    const canSteer = merged.attachments.length === 0 && !staysOnDevice(merged)
    if (requestId && canSteer) {
      const text = merged.options.modelText ?? merged.text
      state.setState({ steeringThreads: withMember(steeringThreads, threadId) })
      const answer = await whileLeaving(queue, () =>
        bridge.steerChat({ requestId, threadId, text }).catch(() => undefined),
      )
      state.setState(now => ({ steeringThreads: withoutMember(now.steeringThreads, threadId) }))
      if (answer?.ok && answer.mode === 'live') noteSteered(threadId, requestId, queue, merged)
    }
    flush(threadId)
  }

  function noteSteered(
    threadId: string,
    requestId: string,
    steered: readonly QueuedFollowUp[],
    { text, options }: MergedFollowUps,
  ): void {
    const wereStillQueued = queueOf(threadId).some(followUp => steered.includes(followUp))
    const { displayText = text, commandCard, waitedAs } = options
    addUserMessage(threadId, {
      ...messageIds(waitedAs),
      text: displayText,
      ...(commandCard && { commandCard }),
    })
    const projectId = threads.projectOf(threadId)
    if (projectId)
      threads
        .persistThread(projectId, threadId)
        .catch(error => console.warn('Could not save the steered message', error))
    takeOut(threadId, steered)

    const { onBackgroundResult } = options
    if (!onBackgroundResult || !wereStillQueued) return
    if (state.getState().requestIdByThread[threadId] === requestId) onResult(requestId, onBackgroundResult)
    else onBackgroundResult('Sent to the running reply.')
  }

  /** The queue as the main process has it. What this window doesn't know waits for the person. */
  function asKept(threadId: string, queued: readonly WaitingMessage[]): QueuedFollowUp[] {
    const known = new Map(queueOf(threadId).map(followUp => [followUp.id, followUp]))
    return queued.map(message => known.get(message.id) ?? { ...message, isLeftOver: true })
  }

  return {
    queueFollowUp: (threadId: string, followUp: NewFollowUp) =>
      setQueue(threadId, [...queueOf(threadId), { id: newMessageId(), ...followUp }]),
    cancelQueued: (threadId: string) => setQueue(threadId, []),
    /** All without `threadId`. */
    holdQueued(threadId?: string): void {
      for (const id of threadId ? [threadId] : Object.keys(state.getState().queuedByThread))
        setQueue(
          id,
          queueOf(id)
            .filter(isKept)
            .map(followUp => ({ ...followUp, isLeftOver: true })),
        )
    },
    steerQueuedFollowUps,
    flush,

    /** The person sends all that waits, also what is left over from before. */
    sendQueuedNow(threadId: string): Promise<void> {
      const queue = queueOf(threadId)
      if (queue.some(({ isLeftOver }) => isLeftOver))
        show(
          threadId,
          queue.map(({ isLeftOver: _, ...followUp }) => followUp),
        )
      return steerQueuedFollowUps(threadId)
    },

    /** What has waited since before the window's start. */
    restore(drafts: readonly ChatDraft[]): void {
      for (const { key, queued = [] } of drafts) {
        const { projectId, threadId } = chatOfDraft(key)
        const here = queueOf(threadId)
        const leftOver = asKept(threadId, queued).filter(followUp => !here.includes(followUp))
        if (leftOver.length === 0) continue
        projectIds.set(threadId, projectId)
        // The main process doesn't have the joined queue yet.
        const change = here.some(isKept) ? setQueue : show
        change(threadId, [...leftOver, ...here])
      }
    },

    /** Another window has changed what waits there. */
    follow({ key, queued }: ChatDraftChange): void {
      if (!queued) return
      const { projectId, threadId } = chatOfDraft(key)
      projectIds.set(threadId, projectId)
      const others = queueOf(threadId).filter(followUp => !isKept(followUp))
      show(threadId, [...asKept(threadId, queued), ...others])
    },
  }
}

const staysOnDevice = ({ options }: Pick<QueuedFollowUp, 'options'>) =>
  options.targetBackend === HOME_PLAYER_BACKEND

/** Messages of other areas aren't kept: after a reload nobody waits for their answers. */
const isKept = ({ options }: QueuedFollowUp) => options.onBackgroundResult === undefined

const toKeep = ({ id, text, attachments, options }: QueuedFollowUp): WaitingMessage => ({
  id,
  text,
  attachments,
  // Without the callbacks.
  options: JSON.parse(JSON.stringify(options)),
})

export type NewFollowUp = Omit<QueuedFollowUp, 'id'> & { id?: string }
export type MergedFollowUps = Omit<QueuedFollowUp, 'id' | 'isLeftOver'> & { count: number }

/** Several follow-ups as one message. Nothing when all of them are empty. */
export function mergeQueuedFollowUps(queue: readonly QueuedFollowUp[]): MergedFollowUps | undefined {
  const entries = queue.filter(({ text, attachments }) => text.trim() || attachments.length > 0)
  const last = entries.at(-1)
  if (!last) return undefined
  const attachments = entries.flatMap(entry => entry.attachments)
  const waitedAs = entries.map(({ id }) => id)
  if (entries.length === 1)
    return { text: last.text, attachments, count: 1, options: { ...last.options, waitedAs } }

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
      // One read-only message mustn't bind the rest.
      ...(options.onlyReads && { onlyReads: entries.every(entry => entry.options.onlyReads) }),
      waitedAs,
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

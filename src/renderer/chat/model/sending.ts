/** What has to be in order before a message becomes a turn: its chat is there, is free, and is this window's to change. */
import type { StoreApi } from 'zustand/vanilla'
import { OPEN_ELSEWHERE } from '../../../lib/chat/sharedTexts'
import { type ChatState, type EngineDefaults, engineOf, type SendOptions } from './chatState'
import type { Chats } from './chats'
import type { ChatWindows } from './chatWindows'
import type { Recovery } from './drafts/recovery'
import { goalProviderOf, goalSendOptions, parseGoalCommand } from './goalCommand'
import type { ChatNeighbours } from './neighbours'
import { isUnnamed, type Threads, titleFromMessages } from './threads'
import type { Turns } from './turns/turns'

export interface SendingNeeds {
  state: StoreApi<ChatState>
  threads: Pick<
    Threads,
    'loadThreadIntoWindow' | 'persistThread' | 'newThread' | 'projectOf' | 'findSummary' | 'noteSummary'
  >
  windows: Pick<ChatWindows, 'ask'>
  recovery: Pick<Recovery, 'settle'>
  turns: Pick<Turns, 'reserve' | 'release' | 'run' | 'isUnderWay'>
  newThread: Chats['newThread']
  queueFollowUp: Chats['queueFollowUp']
  engineDefaults: () => EngineDefaults
  takeMessage: ChatNeighbours['takeMessage']
}

export function createSending({
  state,
  threads,
  windows,
  recovery,
  turns,
  newThread,
  queueFollowUp,
  engineDefaults,
  takeMessage,
}: SendingNeeds): Pick<Chats, 'send' | 'editMessages' | 'runGoalCommand'> {
  const engineFor = (threadId: string) =>
    engineOf(state.getState(), threadId).backend ?? engineDefaults().backend

  const send: Chats['send'] = async (text, attachments, projectId, threadId, options = {}) => {
    const taken = !options.isTaken && takeMessage({ text, attachments, projectId, threadId, options })
    if (taken) return taken
    if (!threadId) {
      const newId = newThread(projectId, options.nuvroContext)
      options.onConversationCreated?.(`${projectId}:${newId}`)
      return send(text, attachments, projectId, newId, options)
    }
    if (state.getState().runningThreads.has(threadId)) {
      queueFollowUp(threadId, { text, attachments, options: withGoal(text, threadId, options) })
      return ''
    }
    turns.reserve(threadId)
    try {
      await makeReady(projectId, threadId, options)
    } catch (error) {
      turns.release(threadId)
      throw error
    }
    return turns.run({ text, attachments, projectId, threadId, options: withGoal(text, threadId, options) })
  }

  async function makeReady(projectId: string, threadId: string, options: SendOptions): Promise<void> {
    if ((await windows.ask(threadId))?.editable === false) throw new Error(OPEN_ELSEWHERE)
    if (!(await threads.loadThreadIntoWindow(projectId, threadId))) {
      // What can't be read must not be written over.
      if (state.getState().loadFailures[threadId] === 'failed')
        throw new Error('This chat could not be read. Try again, or start a new chat.')
      threads.newThread(projectId, { id: threadId, context: options.nuvroContext })
    }
    // The open reply of a turn that is under way isn't one that was cut off.
    if (!turns.isUnderWay(threadId)) await recovery.settle(projectId, threadId)
  }

  /** A typed `/goal …`, where the engine knows goals. */
  function withGoal(text: string, threadId: string, options: SendOptions): SendOptions {
    const objective = options.modelText ? undefined : parseGoalCommand(text)
    const provider = goalProviderOf(options.targetBackend ?? engineFor(threadId))
    return objective && provider ? { ...options, ...goalSendOptions(objective, provider, 'start') } : options
  }

  return {
    send,
    async editMessages(projectId, threadId, change, { namesChat = false } = {}) {
      await makeReady(projectId, threadId, {})
      state.setState(({ messagesByThread }) => ({
        messagesByThread: { ...messagesByThread, [threadId]: change(messagesByThread[threadId] ?? []) },
      }))
      if (namesChat && isUnnamed(threads.findSummary(projectId, threadId)?.title)) {
        const title = titleFromMessages(state.getState().messagesByThread[threadId]!.slice(0, -1))
        threads.noteSummary(projectId, { id: threadId, title })
      }
      // The chat itself shows a failed save.
      await threads.persistThread(projectId, threadId).catch(() => {})
    },
    async runGoalCommand(threadId, text, status) {
      const objective = text.trim()
      const projectId = threads.projectOf(threadId)
      if (!objective || !projectId) return
      const provider = goalProviderOf(engineFor(threadId))
      const action = status === undefined || status === 'complete' ? 'start' : 'replace'
      await send(objective, [], projectId, threadId, {
        ...goalSendOptions(objective, provider ?? 'codex', action),
        ...(!provider && { targetBackend: 'codex' }),
      })
    },
  }
}

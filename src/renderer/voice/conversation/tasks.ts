/** Spoken requests as turns of their chat. They go on when the conversation ends. */
import { createStore } from 'zustand/vanilla'
import { oneLine } from '../../../lib/base/text/plainText'
import type { Chats } from '../../chat/model'
import { untilIdle } from '../../chat/model/untilIdle'
import { engineDisplayLabel } from '../../engines/engineNames'
import { deliverQueuedVoiceRequest, deliverVoiceTaskResult, type TaskProgress } from './delivery'

const WITHDRAWN = 'I took the request out of the queue.'

export interface VoiceChat {
  projectId: string
  threadId: string
}

interface Task extends VoiceChat {
  label: string
  isQueued: boolean
  /** Said instead of a result after the task was withdrawn. */
  farewell?: string
}

export type VoiceTasks = ReturnType<typeof createVoiceTasks>

export function createVoiceTasks(
  chats: Pick<Chats, 'state' | 'send' | 'stopThread' | 'cancelQueued' | 'queueFollowUp'>,
) {
  /** The unfinished tasks, oldest first. */
  const state = createStore<readonly Task[]>(() => [])
  const current = (threadId: string) => state.getState().find(task => task.threadId === threadId)
  const isBusy = (threadId: string) => chats.state.getState().runningThreads.has(threadId)

  async function send(chat: VoiceChat, command: string, modelText: string, progress: TaskProgress) {
    const { projectId, threadId } = chat
    const task: Task = { projectId, threadId, label: oneLine(command, 60), isQueued: isBusy(threadId) }
    const turn = (onBackgroundResult?: (text: string) => void) =>
      chats.send(command, [], projectId, threadId, {
        origin: 'voice',
        modelText,
        onBackgroundResult,
        onBackgroundStart({ backend }) {
          task.isQueued = false
          progress.started(engineDisplayLabel(backend))
        },
      })
    const queuedTurn = () =>
      new Promise<string>((resolve, reject) => {
        turn(text => resolve(outcomeOf(threadId, text)))
          .then(() => untilIdle(chats.state, threadId))
          .then(() => resolve(''), reject)
      })

    state.setState(tasks => [...tasks, task], true)
    try {
      if (!task.isQueued) return outcomeOf(threadId, await turn())
      progress.queued()
      await deliverQueuedVoiceRequest(queuedTurn, text => {
        const resultText = task.farewell ?? text
        if (resultText) progress.result(resultText)
      })
    } finally {
      state.setState(tasks => tasks.filter(other => other !== task), true)
    }
  }

  /** The text of a turn that broke off must not pass for its result. */
  function outcomeOf(threadId: string, text: string): string {
    const reply = chats.state
      .getState()
      .messagesByThread[threadId]?.findLast(({ turnOutcome }) => turnOutcome)
    if (reply?.turnOutcome === 'stopped') return 'The task was stopped.'
    return reply?.turnOutcome === 'failed' ? `The task failed. ${reply.failure ?? ''}`.trim() : text
  }

  return {
    state,
    current,

    /** Returns the first line to say. */
    run: (chat: VoiceChat, command: string, modelText: string, onLateResult: (text: string) => void) =>
      deliverVoiceTaskResult(progress => send(chat, command, modelText, progress), onLateResult),

    status({ threadId }: VoiceChat): string {
      const task = current(threadId)
      if (!task) return 'No voice task is running.'
      return `${task.isQueued ? 'Waiting for the current task' : 'Still working on'}: ${task.label}`
    },

    /** Typed requests stay, running or waiting. */
    cancel({ threadId }: VoiceChat): string {
      const task = current(threadId)
      if (!task) return 'No voice task is running.'
      const queue = chats.state.getState().queuedByThread[threadId] ?? []
      chats.cancelQueued(threadId)
      for (const followUp of queue)
        if (followUp.options.origin !== 'voice') chats.queueFollowUp(threadId, followUp)
      const withdrawn = state.getState().filter(other => other.threadId === threadId && other.isQueued)
      for (const other of withdrawn) other.farewell = other === task ? '' : WITHDRAWN
      state.setState(tasks => tasks.filter(other => !withdrawn.includes(other)), true)
      if (task.isQueued) return WITHDRAWN
      chats.stopThread(threadId, 'user')
      return 'Stopping the task.'
    },
  }
}

/** The slash commands that the window carries out itself. The composer shows why one has failed. */
import type { Workbench } from '../../frame'
import type { OutgoingMessage } from '../model'
import { goalProviderOf } from '../model/goalCommand'
import { isPlanMode, setPlanMode } from '../model/planMode'
import { tellInChat } from './tellInChat'

const NOTHING_TO_UNDO = 'No checkpoint available to undo. Only Nuvro 2 and QV keep them.'

/** `words` is what follows the command. */
type Command = (workbench: Workbench, message: OutgoingMessage, words: string) => Promise<unknown>

const COMMANDS: Record<string, Command> = {
  /** Without a request it toggles the mode. */
  async plan({ chats }, message, words) {
    const { projectId, attachments, options } = message
    refuseWhileAnswering({ chats }, message)
    const threadId = message.threadId || chats.newThread(projectId)
    if (!message.threadId) options.onConversationCreated?.(`${projectId}:${threadId}`)
    const hasRequest = Boolean(words) || attachments.length > 0
    setPlanMode(threadId, hasRequest || !isPlanMode(threadId))
    if (hasRequest) await chats.send(words, attachments, projectId, threadId, options)
  },

  async undo({ bridge, chats }, message, words) {
    const { threadId } = message
    if (words) throw new Error('/undo takes no words. It rewinds the last turn that changed files.')
    refuseWhileAnswering({ chats }, message)
    if (isPlanMode(threadId)) throw new Error('Plan mode changes no files. Turn it off first.')

    // The desktop keeps checkpoints under the chat's id, `qv` under that of its session.
    const sessionIds = [threadId, chats.state.getState().sessionByThread[threadId]].flatMap(id => id || [])
    const lists = sessionIds.map(async sessionId =>
      (await bridge.listCliCheckpoints(sessionId)).checkpoints.map(checkpoint => ({
        ...checkpoint,
        sessionId,
      })),
    )
    const [newest] = (await Promise.all(lists)).flat().sort((a, b) => b.createdAt.localeCompare(a.createdAt))
    if (!newest) throw new Error(NOTHING_TO_UNDO)

    const { sessionId, checkpointId } = newest
    const { ok, error, restored = [] } = await bridge.undoCliCheckpoint({ sessionId, checkpointId })
    if (!ok) throw new Error(error)
    const files = restored.map(({ file, action }) => `- \`${file}\` ${action}`)
    await tellInChat(
      chats,
      message,
      ['Rewound to before the last turn that changed files.', ...files].join('\n'),
    )
  },

  sessions: async ({ dialogs }) => dialogs.open('cliSessions'),

  /** A goal that an engine can pursue is sent as a turn instead. */
  async goal(_, __, words) {
    throw new Error(
      words ? 'Goals need Claude or Codex. Pick one of them below.' : 'Write the goal after /goal.',
    )
  },
}

/** Undefined when the message is none of these commands, or already calls a skill of that name. */
export function runCommand(workbench: Workbench, message: OutgoingMessage): Promise<string> | undefined {
  const { text, threadId, options } = message
  const [, typed = '', words = ''] = /^\/(\w+)(?:\s+(.*))?$/s.exec(text.trim()) ?? []
  const name = typed.toLowerCase()
  if (options.modelText || !Object.hasOwn(COMMANDS, name)) return undefined
  const backend =
    options.targetBackend ??
    workbench.chats.state.getState().backendByThread[threadId] ??
    workbench.engines.state.getState().defaults.backend
  if (name === 'goal' && words && goalProviderOf(backend)) return undefined
  return COMMANDS[name]!(workbench, message, words).then(() => '')
}

function refuseWhileAnswering({ chats }: Pick<Workbench, 'chats'>, { threadId }: OutgoingMessage): void {
  if (chats.state.getState().runningThreads.has(threadId))
    throw new Error('Wait for the current reply to finish, or stop it.')
}

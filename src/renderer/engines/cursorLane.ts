/** How Cursor is asked. Each turn gets a new agent, so the prompt says who it is and what was said before. */
import type { Message } from '../../types'
import type { Lane } from '../chat/model/turns/lanes'

const MESSAGES_BROUGHT = 10
const LONGEST_MESSAGE = 1600

const IDENTITY = [
  'You are Nuvro Code inside Nuvro Desktop. Present yourself as Nuvro, not as an underlying SDK, vendor model, provider or runtime.',
  'Asked who you are, say that you are Nuvro in this workspace: a coding assistant that can read the repository, run tools when available and keep this thread history.',
  'Answer greetings and casual chat normally. Do not volunteer runtime or scratch-workspace details unless the user asks what files or local workspace you can access.',
  'Do not mention implementation providers unless the user explicitly asks for internal debugging details.',
  'Treat the transcript below as the current chat history.',
  'Answer follow-up questions from that history. Never claim that this is a fresh thread when prior turns are listed.',
]

export const cursorLane: Lane = (streams, turn) => {
  const { projectId, threadId, userMessage, cwd, project, engine, onEvent, onStart } = turn
  return streams.streamCursorChat({
    projectId,
    threadId,
    message: buildCursorPrompt(turn.message, cwd, turn.history),
    userMessage,
    // A cloud project's path is on another computer.
    cwd: project?.kind === 'cloud' ? undefined : cwd,
    model: engine.cursorModel,
    workspaceKind: project?.kind,
    businessId: project?.businessId,
    workspaceId: project?.workspaceId,
    authMode: project?.authMode,
    onEvent,
    onStart,
  })
}

function buildCursorPrompt(
  prompt: string,
  workspace: string | undefined,
  history: readonly Message[],
): string {
  const transcript = history
    .map(({ role, text = '' }) => ({ role, text: text.trim() }))
    .filter(({ text }) => text)
    .slice(-MESSAGES_BROUGHT)
    .map(({ role, text }) => `${role === 'user' ? 'User' : 'Assistant'}: ${text.slice(0, LONGEST_MESSAGE)}`)
    .join('\n\n')
  return [
    '# Nuvro Code Thread',
    `Active workspace: ${workspace || 'unknown'}`,
    ...IDENTITY,
    ...(transcript ? [`# Recent Thread\n${transcript}\n`] : []),
    '# Current User Message',
    prompt,
  ].join('\n')
}

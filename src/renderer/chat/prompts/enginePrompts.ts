/** The prompts that tell an engine who it is and how to answer. Each ends with the request, whole. */
import { markedData } from '../../../lib/base/text/markedData'
import { hasRule, IDENTITY_HEADING } from '../../../lib/cloudEngine/context/backendCut'
import { buildMemberPersonaBlock, PERSONA_HEADING } from '../../../lib/members/personaBlock'
import type { MemberIdentity, Message } from '../../../types'
import { type Block, beforeRequest, labelled, lines, paragraphs, SEPARATOR } from './promptText'
import { recentTranscript } from './transcript'

/** All that stands between an engine's own introduction and the end of its prompt. */
export interface Told {
  rules: string
  /** What else it is told for this turn. */
  context: readonly Block[]
  /** What it is asked. It comes last, whole. */
  request: string
  member?: MemberIdentity
}

export function buildCursorPrompt(
  { rules, context, request, member }: Told,
  workspacePath: string,
  history: readonly Message[] = [],
): string {
  const transcript = recentTranscript(history)
  return lines(
    '# Nuvro Code Thread',
    `Active workspace: ${workspacePath || 'unknown'}`,
    'You are Nuvro Code inside Nuvro Desktop. Present yourself as Nuvro, not as an underlying SDK, vendor model, provider or runtime.',
    'Asked who you are, say that you are Nuvro in this workspace: a coding assistant that can read the repository, run tools when available and keep this thread history.',
    'Answer greetings and casual chat normally. Do not volunteer runtime or scratch-workspace details unless the user asks what files or local workspace you can access.',
    'Do not mention implementation providers unless the user explicitly asks for internal debugging details.',
    'Treat the transcript below as the current chat history.',
    'Answer follow-up questions from that history. Never claim this is a fresh thread when prior turns are listed.',
    personaFor(member, context),
    transcript && `# Recent Thread\n${markedData('chat_so_far', transcript)}\n`,
    '# Current User Message',
    beforeRequest([{ about: 'rules', text: rules }, ...context], request),
  )
}

export interface CloudTurnFacts {
  projectName?: string
  projectPath?: string
  useTools?: boolean
  intro?: string
}

/**
 * In a message with the identity heading, the model reads only what follows the last line of three hyphens. So only
 * plain words get the heading: nothing of them is lost.
 */
export function buildNuvro2DesktopPrompt(
  { rules, context, request, member }: Told,
  { projectName, projectPath, useTools, intro = '' }: CloudTurnFacts,
): string {
  const place = projectPath || 'not available'
  const persona = personaFor(member, context)
  const brief =
    'Nuvro Desktop: you are Nuvro 2. Answer directly and briefly. Do not say you are in cloud chat mode.'
  const isPlain = context.length === 0 && !persona && !hasRule(request)
  const identity = lines(
    isPlain && IDENTITY_HEADING,
    'You are Nuvro 2 inside Nuvro Desktop. Do not present yourself as a generic AI assistant or an underlying model provider.',
    'Asked who you are, say that you are Nuvro 2 in Nuvro Desktop, here to help with this workspace.',
    `Active project: ${projectName || 'unknown'}`,
    `Workspace path: ${place}`,
    'You have local project access when the user asks for project evidence or action.',
    `Asked what you can access, say explicitly that this is the local workspace at ${place}.`,
    'Answer greetings and casual chat without inspecting the project.',
    'Keep it fast: use the fewest tools needed and avoid broad scans unless asked.',
  )
  const head = useTools ? paragraphs(identity, persona, intro) : [brief, persona, intro].join('\n')
  return head + SEPARATOR + beforeRequest([{ about: 'rules', text: rules }, ...context], request)
}

export interface TaskFacts {
  taskId?: string
  taskTitle?: string
  projectPath?: string
  lane?: string
  owner?: string
}

export function taskRuntimeContextBlock(task: TaskFacts = {}): string {
  if (!task.taskId) return ''
  return lines(
    '# Task Runtime Context',
    `- task_id: ${task.taskId}`,
    labelled('- task_title: ', task.taskTitle),
    labelled('- task_workspace: ', task.projectPath),
    labelled('- task_lane: ', task.lane),
    labelled('- task_owner: ', task.owner),
    'Use the task_id for task DB commands only. Do not print it in user-facing copy.',
  )
}

/** How an engine is to answer in a chat. With `isWork`, nobody is there to reply. */
export const responseContract = (member?: MemberIdentity, { isWork = false } = {}): string =>
  lines(
    '## Nuvro response contract',
    'Make valuable work feel clear and worth continuing: earned progress, visible proof and one concrete next move. Never use fake urgency, streak pressure or empty praise.',
    'Lead with the move or answer. Keep paragraphs to one or two sentences, with one blank line between idea beats.',
    'During work, narrate only meaningful transitions: what is being checked, what changed and what the result unlocks. Keep the final answer compact and action-ready.',
    !isWork &&
      'Before a clearly long multi-step job, ask at most 3 short questions, one at a time, or give a brief plan, and wait for the reply before starting. Never do this for quick questions or small fixes.',
    'Use the fewest tool calls needed. Batch independent reads, use known context before searching, and never call a tool merely to look busy.',
    member
      ? `Your identity is already authoritative: you are ${member.name} (${member.role}). Do not inspect MEMBER.md or other files merely to discover your name, role or mission.`
      : 'If no team-member identity is supplied, do not invent one or search for one unless the user asks.',
    'When tools are needed, preserve the causal rhythm: short intent, tool work, learned result, next action. Do not dump all narration before or after the work.',
  )

/** Only for chats: Codex would take a dispatched task for one, too. */
export const CODEX_CHAT_RULES = lines(
  '## Chat turn rules (local Codex)',
  'This is a chat reply inside Nuvro Desktop, not a dispatched mission. Answer in the chat.',
  'Do not run the workspace boot (`nuvro nuvro.md`, `nuvro brain`, or anything that writes state files).',
  'Do not open skill files, create goals, create tasks or write task notes unless the user explicitly asks.',
  'Prefer answering from the message and from files it names. Use at most two commands unless the answer truly needs more.',
)

const personaFor = (member: MemberIdentity | undefined, context: readonly Block[]) =>
  context.some(({ text }) => text.includes(PERSONA_HEADING)) ? '' : buildMemberPersonaBlock(member)

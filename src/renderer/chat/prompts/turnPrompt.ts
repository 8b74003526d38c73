/** All that an engine reads for a turn: which of the builders go around the person's words, engine by engine. */
import type { Bridge } from '../../../../bridge/page'
import type { Backend, MemberIdentity, Project } from '../../../types'
import { cloudEngineLabel } from '../../engines/engineNames'
import type { TurnFacts } from '../model/neighbours'
import {
  buildCodexChatPrompt,
  buildCursorPrompt,
  buildNuvro2DesktopPrompt,
  buildNuvroResponseContract,
  taskRuntimeContextBlock,
} from './enginePrompts'
import { buildNuvroContextPrefix, buildWorkspaceSnapshot } from './projectContext'
import { SEPARATOR } from './promptText'
import { buildEngineSwitchRecap } from './transcript'

export interface PromptFacts extends Pick<TurnFacts, 'context' | 'taskContext' | 'history'> {
  backend: Backend
  /** The engine goes on with a session in which it has heard the chat so far. */
  hasSession: boolean
  project?: Pick<Project, 'name' | 'path' | 'kind'>
  member?: MemberIdentity
  /** What a member is told of itself and its room. */
  room?: string
}

export async function buildTurnPrompt(
  bridge: Partial<Bridge>,
  text: string,
  facts: PromptFacts,
): Promise<string> {
  const { backend, hasSession, history, project, member } = facts
  const path = project?.path
  // An engine knows its own slash commands only at the start of a prompt. Cursor has none.
  if (backend !== 'cursor' && /^\/[\w:-]+(?:\s|$)/.test(text)) return text

  const about = await buildNuvroContextPrefix(bridge, facts.context, path)
  const task = taskRuntimeContextBlock(facts.taskContext)
  const request = (facts.room ? facts.room + SEPARATOR : '') + about + (task && task + SEPARATOR) + text
  // These two get the chat so far in a form of their own.
  if (backend === 'cursor') return buildCursorPrompt(request, path ?? '', history, member)
  if (cloudEngineLabel(backend))
    return buildNuvro2DesktopPrompt(request, {
      projectName: project?.name,
      projectPath: path,
      useTools: Boolean(path) && project?.kind !== 'cloud',
      member,
    })

  // A cloud workspace keeps the conversation itself, and has files of its own.
  const start =
    hasSession || backend === 'nuvro'
      ? ''
      : (await orientation(bridge, backend, path)) + buildEngineSwitchRecap(history) + lastReply(history)
  return (backend === 'codex' ? buildCodexChatPrompt : buildNuvroResponseContract)(start + request, member)
}

async function orientation(
  bridge: Partial<Bridge>,
  backend: Backend,
  path: string | undefined,
): Promise<string> {
  if (!path) return ''
  // The turn is worth more than its brief.
  const brief = await bridge.readCwdNuvro?.(path).catch(() => undefined)
  // Muse has no tools to look with.
  const listing = backend === 'muse' ? await buildWorkspaceSnapshot(bridge, path) : ''
  return (brief?.content ? brief.content + SEPARATOR : '') + (listing && `${listing}\n`)
}

/** A recap keeps only the beginning of a long reply, and that may be the plan which is now to be carried out. */
function lastReply(history: PromptFacts['history']): string {
  const { role, text = '' } = history.at(-1) ?? {}
  const isCut = role === 'assistant' && text.length > 1200
  return isCut ? `The last reply, in full:\n\n${text.slice(0, 12_000)}${SEPARATOR}` : ''
}

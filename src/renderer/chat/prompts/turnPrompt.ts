/** The prompt of a turn: what the engine's session doesn't know yet, and then the request. */
import type { Bridge } from '../../../../bridge/page'
import { markedData } from '../../../lib/base/text/markedData'
import { isEngineCommand } from '../../../lib/engines/engineCommand'
import { CLOSED_DOC_NOTE, openDocNote } from '../../../lib/engines/openDocContext'
import type { Backend, MemberIdentity, Message, Project } from '../../../types'
import { cloudEngineLabel } from '../../engines/engineNames'
import type { TurnFacts } from '../model/neighbours'
import { attachmentsText } from './attachmentBlocks'
import {
  buildCursorPrompt,
  buildNuvro2DesktopPrompt,
  CODEX_CHAT_RULES,
  responseContract,
  taskRuntimeContextBlock,
} from './enginePrompts'
import { buildWorkspaceSnapshot, contextBlocks, LOGS } from './projectContext'
import { type Block, beforeRequest, paragraphs } from './promptText'
import { type HeardSession, isNewTo } from './sessionMemory'
import { buildEngineSwitchRecap, EARLIER, missedMessages } from './transcript'

export interface PromptFacts
  extends Pick<
    TurnFacts,
    'request' | 'context' | 'taskContext' | 'history' | 'attachments' | 'openDocPath' | 'planMode'
  > {
  backend: Backend
  /** The session in which the engine goes on. */
  session?: HeardSession
  /** What was said in the chat without that session. */
  missed?: readonly Message[]
  project?: Pick<Project, 'name' | 'path' | 'kind'>
  member?: MemberIdentity
  /** What a member is told of itself and its room. */
  room?: readonly Block[]
  /** What other areas tell of this turn. */
  notes?: readonly string[]
}

export interface TurnPrompt {
  text: string
  /** What the engine needn't be told again in this session. */
  blocks: readonly Block[]
}

/** False for engines that get the chat so far with every turn. */
export const keepsSession = (backend: Backend): boolean => backend !== 'cursor' && !cloudEngineLabel(backend)

const WITHOUT_COMMANDS: readonly Backend[] = ['codex', 'cursor', 'grok', 'muse', 'nuvro', 'home']

/** For an engine that has no commands of its own, "/hello" is a message like any other. */
export const isCommandOf = (backend: Backend, request: string): boolean =>
  isEngineCommand(request) && !WITHOUT_COMMANDS.includes(backend) && !cloudEngineLabel(backend)

export async function buildTurnPrompt(bridge: Bridge, facts: PromptFacts): Promise<TurnPrompt> {
  const { backend, request, session, history, project, member, attachments = [] } = facts
  const path = project?.path
  const files = attachmentsText(attachments)
  // Nothing may stand before an engine's own command, so its files are its arguments.
  if (isCommandOf(backend, request)) return { text: paragraphs(request, files), blocks: [] }

  const isWork = facts.taskContext !== undefined
  const rules = paragraphs(
    responseContract(member, { isWork }),
    backend === 'codex' && !isWork && CODEX_CHAT_RULES,
  )
  const lasting = present([
    ...(facts.room ?? []),
    ...(await contextBlocks(bridge, facts.context, path)),
    { about: 'task', text: taskRuntimeContextBlock(facts.taskContext) },
    openDocument(facts),
  ])
  const ofThisTurn = present([
    ...(facts.notes ?? []).map(text => ({ about: 'note', text })),
    { about: 'attachments', text: files },
  ])

  const parts = { rules, context: [...lasting, ...ofThisTurn], request, member }
  if (backend === 'cursor') return { text: buildCursorPrompt(parts, path ?? '', history), blocks: [] }
  if (cloudEngineLabel(backend)) {
    const facts = {
      projectName: project?.name,
      projectPath: path,
      useTools: Boolean(path) && project?.kind !== 'cloud',
    }
    return { text: buildNuvro2DesktopPrompt(parts, facts), blocks: [] }
  }

  const knowsPlace = backend === 'nuvro' || (session && session.lastMessageId !== '')
  const start = knowsPlace ? [] : await orientation(bridge, backend, path)
  const blocks = [{ about: 'rules', text: rules }, ...start, ...lasting].filter(
    block => !session || (block.about !== LOGS && isNewTo(session, block)),
  )
  // A cloud workspace keeps the conversation itself.
  const said = session
    ? missedMessages(facts.missed ?? [])
    : backend === 'nuvro'
      ? ''
      : buildEngineSwitchRecap(history, undefined, facts.planMode ? EARLIER : undefined)
  return {
    text: beforeRequest([...blocks, { about: 'chat', text: said }, ...ofThisTurn], request),
    blocks,
  }
}

const OPEN_DOCUMENT = 'open document'

/** The cloud engine gets the document's text from the main process; muse, nuvro and home can't read files here. */
function openDocument({ backend, openDocPath = '', planMode, session }: PromptFacts): Block {
  const isTold = !['muse', 'nuvro', 'home'].includes(backend) && !cloudEngineLabel(backend)
  const text = isTold ? openDocNote(openDocPath, { canEdit: !planMode }) : ''
  if (text) return { about: OPEN_DOCUMENT, text, isWrittenByLane: backend === 'claude' }
  return { about: OPEN_DOCUMENT, text: session?.told[OPEN_DOCUMENT] ? CLOSED_DOC_NOTE : '' }
}

async function orientation(bridge: Bridge, backend: Backend, path: string | undefined): Promise<Block[]> {
  if (!path) return []
  // A turn goes on without its brief.
  const brief = await bridge.readCwdNuvro(path).catch(() => undefined)
  // Muse has no tools to look with.
  const listing = backend === 'muse' ? await buildWorkspaceSnapshot(bridge, path) : ''
  return present([
    { about: 'project', text: brief?.content ? markedData('project_brief', brief.content) : '' },
    { about: 'workspace', text: listing },
  ])
}

const present = (blocks: readonly Block[]) => blocks.filter(({ text }) => text.trim())

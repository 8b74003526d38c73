/**
 * Helpers: agents that a Codex turn starts to work for it, each in a Codex thread of its own. What becomes of them is
 * read from the steps of the lead's thread, and their last word from their own.
 */
import type { ChatHelperStatus, ChatHelperUpdate } from '../../../types'
import { trimmedTextOf } from '../../base/json/fields'
import { cutText, truncate } from '../../base/text/plainText'
import { cliActivity } from '../../productCli/cliActivity'
import { type CodexItem, type CodexThread, type CodexTurnRecord, kindOf } from './protocol'

const LONGEST_ID = 180
const LONGEST_MODEL = 100
const LONGEST_PATH = 800
const LONGEST_TASK = 160
const LONGEST_PROMPT = 220
const LONGEST_RESPONSE = 6000

const STATUS_BY_ACTIVITY = new Map<string | undefined, ChatHelperStatus>([
  ['started', 'working'],
  ['completed', 'finished'],
  ['interrupted', 'stopped'],
])

const STATUS_BY_AGENT_STATE = new Map<string | undefined, ChatHelperStatus>([
  ['pendingInit', 'starting'],
  ['running', 'working'],
  ['completed', 'finished'],
  ['errored', 'failed'],
  ['interrupted', 'stopped'],
  ['shutdown', 'stopped'],
  ['notFound', 'unknown'],
])

/** How an agent writes to another one. */
const MESSAGE_TOOLS = ['sendMessage', 'sendInput', 'followupTask']
const RESTART_TOOLS = ['followupTask', 'resumeAgent']

/** An encrypted token in the Fernet format: its version byte, then zeros of its time. */
const ENCRYPTED = /^gAAAA[\w-]{24}/

export const isAtWork = ({ status }: ChatHelperUpdate): boolean =>
  status === 'starting' || status === 'working'

/** What a step of the lead's thread tells of its helpers. */
export function helperUpdates(
  item: CodexItem | undefined,
  parentId: string | undefined,
  at = Date.now(),
): ChatHelperUpdate[] {
  if (!item || !parentId) return []
  if (isActivity(item)) return activityUpdates(item, parentId, at)
  return isCallBy(parentId, item) ? callUpdates(item, parentId, at) : []
}

function activityUpdates(item: CodexItem, parentId: string, at: number): ChatHelperUpdate[] {
  const id = cut(item.agentThreadId, LONGEST_ID)
  const status = STATUS_BY_ACTIVITY.get(item.kind)
  if (!id || id === parentId || !status || item.agentPath === '/root') return []
  const name = cut(item.agentPath, LONGEST_PATH).split('/').at(-1)
  const task = cut(name, LONGEST_TASK).replace(/[_-]+/g, ' ')
  return [{ id, status, at, model: cut(item.model, LONGEST_MODEL), task }]
}

function callUpdates(item: CodexItem, parentId: string, at: number): ChatHelperUpdate[] {
  const { tool = '', agentsStates, receiverThreadIds = [] } = item
  const statusAtLaunch = isLaunch(item) ? 'starting' : undefined
  const prompt = cut(item.prompt, LONGEST_PROMPT)

  return receiverThreadIds.flatMap(id => {
    const state = agentsStates?.[id]
    const status = STATUS_BY_AGENT_STATE.get(state?.status) ?? statusAtLaunch
    if (!id || id === parentId || !status) return []
    const isOver = status === 'finished' || status === 'failed'
    return {
      id,
      status,
      at,
      model: cut(item.model, LONGEST_MODEL),
      ...(status === 'working' && RESTART_TOOLS.includes(tool) && { restarted: true }),
      task: tool === 'spawnAgent' && !ENCRYPTED.test(prompt) ? prompt : '',
      response: isOver ? cut(state?.message, LONGEST_RESPONSE) : '',
    }
  })
}

/** A step that starts helpers. */
export const isLaunch = (item: CodexItem): boolean =>
  isActivity(item) ? item.kind === 'started' : item.tool === 'spawnAgent' && item.status !== 'failed'

/** Whom a member wrote to, told by the steps of its own thread; null stands for the lead. */
export function contactRecipients(
  items: readonly CodexItem[],
  senderId: string,
  parentId: string,
  members: ReadonlySet<string>,
): (string | null)[] {
  if (!members.has(senderId)) return []
  const named = items.flatMap(item => {
    const { agentThreadId = '', kind, status, tool = '', receiverThreadIds = [] } = item
    if (isActivity(item)) return kind === 'interacted' ? agentThreadId : []
    const isMessage = status === 'completed' && MESSAGE_TOOLS.includes(tool)
    return isMessage && isCallBy(senderId, item) ? receiverThreadIds : []
  })
  const contacts = named
    .filter(id => id === parentId || (id !== senderId && members.has(id)))
    .map(id => (id === parentId ? null : id))
  return [...new Set(contacts)]
}

/** The last word of a helper that has finished, with the engines that it ran and whom it wrote to. */
export function helperResult(
  thread: CodexThread,
  parentId: string,
  childId: string,
  members: ReadonlySet<string>,
): ChatHelperUpdate | null {
  const { id, source, turns = [] } = thread
  const lastTurn = turns.at(-1)
  const isItsHelper = id === childId && source?.subAgent?.thread_spawn?.parent_thread_id === parentId
  if (!isItsHelper || lastTurn?.status !== 'completed') return null

  const response = finalAnswer(lastTurn)
  const allItems = turns.flatMap(({ items = [] }) => items)
  const contacts = contactRecipients(allItems, childId, parentId, members)
  const enginesUsed = enginesOf(lastTurn)
  if (!response && contacts.length === 0 && enginesUsed.length === 0) return null
  return {
    id: childId,
    status: 'finished',
    at: Date.now(),
    ...(enginesUsed.length > 0 && { enginesUsed }),
    ...(response && { response, finalResponse: true }),
    ...(contacts.length > 0 && { contacts }),
  }
}

function finalAnswer({ items = [] }: CodexTurnRecord): string {
  const answer = items.findLast(({ type, phase }) => type === 'agentMessage' && phase === 'final_answer')
  return shortenResponse(answer?.text?.trim() ?? '')
}

export const shortenResponse = (text: string): string =>
  truncate(text, LONGEST_RESPONSE, '\n[Response shortened]')

/** Engines that answered to a command of the helper. */
function enginesOf({ items = [] }: CodexTurnRecord): string[] {
  const engines = items.flatMap(({ type, status, exitCode, command }) => {
    const ran = type === 'commandExecution' && status === 'completed' && exitCode === 0
    return ran ? engineLabel(command) : []
  })
  return [...new Set(engines)]
}

/** Empty when the command runs no engine. */
export function engineLabel(command: unknown): string[] {
  const activity = cliActivity(command)
  return activity?.kind === 'engine' ? [`${activity.engine} · ${activity.model}`] : []
}

const isActivity = (item: CodexItem) => kindOf(item) === 'sub_agent_activity'

const isCallBy = (senderId: string, item: CodexItem) =>
  kindOf(item) === 'collab_agent_tool_call' && item.senderThreadId === senderId

const cut = (value: unknown, length: number): string => cutText(trimmedTextOf(value), length)

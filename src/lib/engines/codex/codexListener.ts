/**
 * Takes what a Codex process tells to where it belongs: to the window of the running turn, to the saved chat, or to those
 * who follow the helpers. Helpers share the process with the turn, and must never end it.
 */
import type { ChatEventEnvelope, CodexThreadGoal, TarquenEvent } from '../../../types'
import type { Page } from '../../security/pages'
import type { CodexProcess } from './codexProcesses'
import { interruptStopped } from './codexStops'
import type { CodexTurn, CodexTurns } from './codexTurns'
import { helperUpdates, isAtWork } from './helpers'
import { createHelperWatch, type HelperWatch } from './helperWatch'
import { codexTurnEnd, goalOf, mapCodexNotification } from './notifications'
import type { CodexNotice } from './protocol'

export interface CodexListenerNeeds {
  turns: CodexTurns
  send: (page: Page, event: ChatEventEnvelope) => unknown
  recordChatGoalUpdates: (
    projectId: string,
    threadId: string,
    goals: readonly CodexThreadGoal[],
  ) => Promise<unknown>
}

export function createCodexListener({ turns, send, recordChatGoalUpdates }: CodexListenerNeeds) {
  return function hear(process: CodexProcess, method: string, notice: CodexNotice): void {
    if (method.startsWith('thread/goal/')) noteGoal(process, notice)
    countHelpers(process, method, notice)
    const { threadId, item } = notice
    if (threadId === undefined || threadId === process.codexThreadId) hearChat(process, method, notice)
    else if (method === 'item/completed' && item) process.work.turn?.helpers?.observe(threadId, [item])
  }

  /** What concerns the chat's own thread. */
  function hearChat(process: CodexProcess, method: string, notice: CodexNotice): void {
    const codexTurnId = notice.turn?.id ?? notice.turnId
    const end = codexTurnEnd(method, notice)
    const event = mapCodexNotification(method, notice)
    const { turn, step } = process.work
    const isAnswering = step === 'accepted' || step === 'answering'
    if (end) turns.end(process, end, codexTurnId)
    else if (method === 'turn/started') {
      turns.begin(process, codexTurnId)
      interruptStopped(process)
    } else if (event?.type === 'tool_results') tellResults(process, event)
    else if (event && turn && isAnswering) tell(process, turn, event, notice)
  }

  function tell(process: CodexProcess, turn: CodexTurn, event: TarquenEvent, { item }: CodexNotice): void {
    if (event.type === 'assistant_blocks') for (const { id } of event.blocks) process.openSteps.set(id, turn)
    turn.reply.tell(event)
    if (event.type !== 'codex_helpers') return
    turn.helpers ??= watchHelpers(process, turn)
    turn.helpers.observeHelpers(item!, event.updates)
  }

  /** A step may outlast its reply: a program that Codex left running, or a question that was answered late. */
  function tellResults(
    { openSteps, work }: CodexProcess,
    event: TarquenEvent & { type: 'tool_results' },
  ): void {
    for (const result of event.results) {
      const turn = openSteps.get(result.tool_use_id)
      openSteps.delete(result.tool_use_id)
      // Nobody was told of a step that Codex took by itself.
      if (!turn) continue
      const { page, threadId } = turn.reply
      if (turn === work.turn) turn.reply.tell({ ...event, results: [result] })
      else send(page, { type: 'late-result', threadId, data: result })
    }
  }

  /** A goal that changes without a reply to watch, or that has come to rest, is news to the chat itself. */
  function noteGoal(process: CodexProcess, notice: CodexNotice): void {
    const { latestTurn, codexThreadId } = process
    if (notice.threadId !== codexThreadId) return
    const goal = goalOf(notice)
    const isActive = goal?.status === 'active'
    turns.noteGoal(process, isActive)
    if (!goal || goal.threadId !== codexThreadId || !latestTurn || (process.work.turn && isActive)) return
    const { projectId, reply } = latestTurn
    send(reply.page, { type: 'codex-goal-status', threadId: reply.threadId, data: goal })
    // The window saves it, too.
    if (projectId) recordChatGoalUpdates(projectId, reply.threadId, [goal]).catch(() => {})
  }
}

/** As long as a helper works, its process is needed. */
function countHelpers(
  { activeHelperIds, codexThreadId }: CodexProcess,
  method: string,
  notice: CodexNotice,
): void {
  const { threadId, item } = notice
  if (threadId && codexTurnEnd(method, notice)) activeHelperIds.delete(threadId)
  if (!/^item\/(?:started|completed)$/.test(method) || threadId !== codexThreadId) return
  for (const update of helperUpdates(item, threadId)) {
    if (isAtWork(update)) activeHelperIds.add(update.id)
    else if (update.status !== 'unknown') activeHelperIds.delete(update.id)
  }
}

const watchHelpers = (process: CodexProcess, turn: CodexTurn): HelperWatch =>
  createHelperWatch({
    parentId: process.codexThreadId!,
    rpc: process.rpc,
    publish: update => turn.reply.tell({ type: 'codex_helpers', updates: [update] }),
    isCurrent: () => process.work.turn === turn && !turn.reply.page.isDestroyed(),
  })

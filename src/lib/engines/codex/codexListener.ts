/**
 * Takes what a Codex process tells to where it belongs: to the window of the running turn, to the saved chat, or to those
 * who follow the helpers. Helpers share the process with the turn, and must never end it.
 */
import type { ChatEventEnvelope, CodexThreadGoal } from '../../../types'
import { NEW_PARAGRAPH } from '../../chat/turnReply'
import type { Page } from '../../security/pages'
import type { CodexProcess } from './codexProcesses'
import type { CodexTurn, CodexTurns } from './codexTurns'
import { helperUpdates, isAtWork } from './helpers'
import { createHelperWatch, type HelperWatch } from './helperWatch'
import { sendWantedInterrupt } from './interruptCodexReply'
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
    if (method === 'thread/goal/updated') noteGoal(process, notice)
    countHelpers(process, method, notice)
    const { threadId, item } = notice
    if (threadId === undefined || threadId === process.codexThreadId) hearChat(process, method, notice)
    else if (method === 'item/completed' && item) process.turn?.helpers?.observe(threadId, [item])
  }

  /** What concerns the chat's own thread. */
  function hearChat(process: CodexProcess, method: string, notice: CodexNotice): void {
    const { turn } = process
    const end = codexTurnEnd(method, notice)
    if (end) process.activeTurnId = undefined
    if (method === 'turn/started') process.activeTurnId = notice.turn?.id ?? notice.turnId
    if (!turn?.isAsked) return

    if (method === 'turn/started') {
      turn.id = process.activeTurnId ?? turn.id
      sendWantedInterrupt(turn)
    } else if (end) {
      if (isEndOf(turn, notice)) turns.finish(turn, end)
    } else {
      const event = mapCodexNotification(method, notice)
      if (!event) return
      if (event.type === 'text_start' && turn.hasSpoken) turn.reply.tell(NEW_PARAGRAPH)
      if (event.type === 'text_delta') turn.hasSpoken = true
      turn.reply.tell(event)
      if (event.type !== 'codex_helpers') return
      turn.helpers ??= watchHelpers(process, turn)
      turn.helpers.observeHelpers(notice.item!, event.updates)
    }
  }

  /** A goal that changes without a reply to watch, or that has come to rest, is news to the chat itself. */
  function noteGoal({ turn, latestTurn, codexThreadId }: CodexProcess, notice: CodexNotice): void {
    const goal = goalOf(notice)
    const isOfChat = goal && goal.threadId === codexThreadId && notice.threadId === codexThreadId
    if (!isOfChat || !latestTurn || (turn && goal.status === 'active')) return
    const { projectId, reply } = latestTurn
    send(reply.page, { type: 'codex-goal-status', threadId: reply.threadId, data: goal })
    // The window keeps it too.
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

/** A goal may have had Codex at work when the message came; the end of that work isn't the answer. */
const isEndOf = ({ id }: CodexTurn, { turn, turnId }: CodexNotice): boolean => {
  const ended = turn?.id ?? turnId
  return !id || !ended || id === ended
}

const watchHelpers = (process: CodexProcess, turn: CodexTurn): HelperWatch =>
  createHelperWatch({
    parentId: process.codexThreadId!,
    rpc: process.rpc,
    publish: update => turn.reply.tell({ type: 'codex_helpers', updates: [update] }),
    isCurrent: () => process.turn === turn && !turn.reply.page.isDestroyed(),
  })

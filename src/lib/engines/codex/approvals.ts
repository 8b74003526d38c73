/**
 * What Codex asks before it runs a command or changes files. The person sees the whole of it, and may agree only when
 * that is all there is to see and it stays in the chat's folder. Codex waits for every answer, so it always gets one.
 */
import { randomUUID } from 'node:crypto'
import { resolve } from 'node:path'
import type { CodexApprovalPayload, Result } from '../../../types'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { textOf } from '../../base/json/fields'
import type { RpcMessage } from '../../base/process/jsonRpc'
import { inReadingOrder } from '../../base/text/plainText'
import type { TurnAddress } from '../../chat/turnReply'
import type { Page } from '../../security/pages'
import type { CodexFileChange, CodexItem, CodexNotice } from './protocol'

const MOST_PENDING = 8
const MOST_ITEMS = 64
const LONGEST_DETAIL = 24_000

export const APPROVAL_GONE = 'Approval is no longer available.'

export type ApprovalDecision = 'accept' | 'decline'

export interface ApprovalsNeeds {
  /** The folder in which Codex works. */
  cwd: string
  /** The running turn, when this thread of Codex serves it. */
  turnOf: (codexThreadId: string | undefined) => TurnAddress | null
  write: (message: object) => unknown
  publish: (page: Page, packet: CodexApprovalPayload) => unknown
}

/** The fields of both kinds of request. */
interface ApprovalRequest {
  threadId?: string
  itemId?: string
  reason?: string | null
  cwd?: string | null
  command?: string | null
  kind?: string
  availableDecisions?: unknown[] | null
  additionalPermissions?: object | null
  grantRoot?: string | null
}

type Review = Pick<CodexApprovalPayload, 'title' | 'detail' | 'canApprove'>

interface Pending {
  serverRequest: RpcMessage['id']
  page: Page
  packet: CodexApprovalPayload
}

export type CodexApprovals = ReturnType<typeof createCodexApprovals>

export function createCodexApprovals({ cwd, turnOf, write, publish }: ApprovalsNeeds) {
  const pending = new Map<string, Pending>()
  /** What Codex has begun lately: a request for a file change only names it. */
  const items = new Map<string, CodexItem>()

  const reviews: Record<string, (request: ApprovalRequest) => Review> = {
    'item/commandExecution/requestApproval': request => reviewCommand(request, cwd),
    'item/fileChange/requestApproval': request =>
      reviewFiles(request, items.get(request.itemId ?? '')?.changes ?? [], cwd),
  }

  function remember({ method, params }: RpcMessage): void {
    const { item } = (params ?? {}) as CodexNotice
    if (method !== 'item/started' || !item?.id) return
    items.set(item.id, item)
    const [oldest] = items.keys()
    if (items.size > MOST_ITEMS) items.delete(oldest!)
  }

  const answer = (id: RpcMessage['id'], decision: ApprovalDecision | 'cancel') =>
    write({ jsonrpc: '2.0', id, result: { decision } })

  function settle(
    id: string,
    { serverRequest, page, packet }: Pending,
    decision?: ApprovalDecision | 'cancel',
  ) {
    pending.delete(id)
    if (decision) answer(serverRequest, decision)
    publish(page, { ...packet, resolved: true })
  }

  return {
    /** Takes what wants an answer; false for everything else that the server says. */
    receive(message: RpcMessage): boolean {
      remember(message)
      const { id, method } = message
      if (method === undefined || id === undefined) return false

      const review = reviews[method]
      if (!review) {
        const error = {
          code: -32601,
          message: 'This interactive request is not supported by Nuvro. Use the engine terminal.',
        }
        write({ jsonrpc: '2.0', id, error })
        return true
      }
      const request = (message.params ?? {}) as ApprovalRequest
      const turn = turnOf(request.threadId)
      if (!turn || pending.size >= MOST_PENDING) {
        answer(id, 'cancel')
        return true
      }
      const packet: CodexApprovalPayload = {
        id: randomUUID(),
        requestId: turn.requestId,
        threadId: turn.threadId,
        reason: request.reason || 'Codex needs your approval before continuing.',
        ...shown(review(request)),
      }
      pending.set(packet.id, { serverRequest: id, page: turn.page, packet })
      publish(turn.page, packet)
      return true
    },

    /** The person's answer. Only the window that was asked may give it. */
    resolve(approvalId: string, decision: ApprovalDecision, page: Page): Result {
      const asked = pending.get(approvalId)
      if (!asked || asked.page.id !== page.id) return { ok: false, error: APPROVAL_GONE }
      if (decision === 'accept' && !asked.packet.canApprove)
        return { ok: false, error: 'Review this request in the engine terminal.' }
      settle(approvalId, asked, decision)
      return { ok: true }
    },

    /** Asks once more what this page hasn't answered. */
    repeat(page: Page): void {
      for (const asked of pending.values()) if (asked.page.id === page.id) publish(page, asked.packet)
    },

    /** Nobody is going to answer. A server that has gone needs no word of it. */
    cancelAll({ tellServer = true } = {}): void {
      for (const [id, asked] of [...pending]) settle(id, asked, tellServer ? 'cancel' : undefined)
      items.clear()
    },
  }
}

function reviewCommand(request: ApprovalRequest, folder: string): Review {
  const { command, cwd, kind, availableDecisions, additionalPermissions } = request
  const workFolder = cwd || folder
  const isOffered = !Array.isArray(availableDecisions) || availableDecisions.includes('accept')
  return {
    title: 'Review command',
    detail: `Folder: ${workFolder}\n\n${command ?? ''}`,
    canApprove:
      Boolean(command) &&
      // Input for a program that runs already says nothing about the program.
      !['stdin', 'writeStdin'].includes(kind ?? '') &&
      !additionalPermissions &&
      isInside(workFolder, folder) &&
      isOffered,
  }
}

function reviewFiles({ grantRoot }: ApprovalRequest, changes: CodexFileChange[], folder: string): Review {
  const title = 'Review file changes'
  if (changes.length === 0) {
    const detail = 'Codex did not provide a reviewable file patch. Decline and retry in the engine terminal.'
    return { title, detail, canApprove: false }
  }
  return {
    title,
    detail: changes.map(({ path, diff }) => `${path ?? ''}\n${textOf(diff)}`).join('\n\n'),
    canApprove: !grantRoot && changes.every(change => isReviewable(change, folder)),
  }
}

/** A change may also move its file. */
function isReviewable({ path, diff, kind }: CodexFileChange, folder: string): boolean {
  const target = kind?.move_path
  return (
    typeof path === 'string' &&
    isInside(path, folder) &&
    (!target || isInside(target, folder)) &&
    textOf(diff) !== ''
  )
}

function shown(question: Review): Review {
  const review = { ...question, detail: inReadingOrder(question.detail) }
  if (review.detail.length <= LONGEST_DETAIL) return review
  const start = review.detail.slice(0, LONGEST_DETAIL)
  return {
    ...review,
    detail: `${start}\n\nPreview is too large. Use the engine terminal to review all changes.`,
    canApprove: false,
  }
}

const isInside = (path: string, folder: string): boolean => pathIsUnder(resolve(folder, path), folder)

/** The inbox's requests. Each runs inside the session guard and returns its failures. */
import type {
  InboxActionResult,
  InboxBulkArchiveResult,
  InboxMessageDetail,
  InboxSendResult,
} from '../../../types'
import { answerOrRefuse, refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { finiteNumber, listOf, recordOf } from '../../base/json/fields'
import { MAIL_UNCONFIRMED } from '../failureTexts'
import { chosenAccount } from '../google/accountId'
import { googleCaller } from '../google/googleCaller'
import { ifUnanswered } from '../google/unansweredWrite'
import { readableBody } from './emailHtmlText'
import { createInboxListing } from './inboxListing'
import { asText, INBOX_NOISE_VIEWS, MOST_ROWS } from './inboxRows'
import { type InMailbox, MAIL_TIMEOUT_MS, type MailNeeds, MESSAGES_ROUTE, timedLog } from './mailNeeds'
import { checkOutgoingMail, type OutgoingMail } from './outgoingMail'

const INBOX_ACTIONS = ['archive', 'read', 'unread', 'trash']
const SIGNED_OUT = 'Sign in to Nuvro first.'
/** A mail with embedded pictures exceeds the usual megabyte. */
const LARGEST_MESSAGE_BYTES = 8 * 1024 * 1024

export type MailService = ReturnType<typeof createMailService>

export function createMailService(needs: MailNeeds) {
  const { googleMailCache: cache, logTelemetry } = needs
  const loadInboxSnapshot = createInboxListing(needs)

  async function signedIn({ businessId }: InMailbox) {
    const caller = await googleCaller(needs, businessId)
    if (!caller) throw new Error(SIGNED_OUT)
    return caller.call
  }

  /** Logs how the call ended. */
  async function logged<Answer>(kind: string, facts: object, call: Promise<Answer>): Promise<Answer> {
    const log = timedLog(logTelemetry, kind)
    const answer = await call.catch(error => {
      log({ ok: false, ...facts, error: messageOf(error).slice(0, 200) })
      throw error
    })
    log({ ok: true, ...facts })
    return answer
  }

  const loadInboxMessageDetail = (request: InMailbox & { id: unknown }): Promise<InboxMessageDetail> =>
    answerOrRefuse(async () => {
      const id = checkMessageId(request.id)
      const account = chosenAccount(request.accountId)
      const call = await signedIn(request)
      const log = timedLog(logTelemetry, 'inbox_message_detail')
      const message = await call(`${MESSAGES_ROUTE}/${id}${account && `?account_id=${account}`}`, {
        timeoutMs: MAIL_TIMEOUT_MS,
        maxBytes: LARGEST_MESSAGE_BYTES,
      }).catch(error => {
        log({ ok: false, error: messageOf(error).slice(0, 200) })
        throw error
      })
      const { body, wasHtml } = readableBody(asText(message.body))
      log({ ok: true, hasBody: body !== '', wasHtml })
      return {
        ok: true,
        id,
        body,
        to: asText(message.to, 300),
        cc: asText(message.cc, 300),
        labels: listOf(message.labels)
          .slice(0, 20)
          .map(label => asText(label, 60)),
        attachments: listOf(message.attachments)
          .slice(0, 10)
          .map(recordOf)
          .map(({ filename, size }) => ({ filename: asText(filename, 120), size: finiteNumber(size) ?? 0 })),
      }
    }, 'Could not load the full message.')

  function runInboxAction(request: InMailbox & { action: unknown; id: unknown }): Promise<InboxActionResult> {
    const action = asText(request.action).toLowerCase()
    return answerOrRefuse(async () => {
      if (!INBOX_ACTIONS.includes(action)) return refuse(`Unsupported inbox action: ${action}.`)
      const id = checkMessageId(request.id)
      const account = chosenAccount(request.accountId)
      const leavesViews = !request.businessId && (action === 'archive' || action === 'trash')
      const generation = leavesViews ? await cache.snapshot(account) : null
      const call = await signedIn(request)
      const options = {
        method: 'POST',
        body: { account_id: account || undefined },
        timeoutMs: MAIL_TIMEOUT_MS,
      }
      await logged(
        'inbox_action',
        { action, actor: 'human' },
        call(`${MESSAGES_ROUTE}/${id}/${action}`, options),
      )
      if (leavesViews) await cache.prune(id, account, generation)
      return { ok: true, action, id }
    }, `Could not ${action} the message.`)
  }

  /** Only for mail that the person has written and sent themselves. Never retries. */
  const runInboxSend = (request: InMailbox & OutgoingMail): Promise<InboxSendResult> =>
    answerOrRefuse(async () => {
      const body = checkOutgoingMail(request)
      const call = await signedIn(request)
      await logged(
        'inbox_send',
        { actor: 'human' },
        call('/api/integrations/gmail/send', { method: 'POST', body }),
      ).catch(ifUnanswered(MAIL_UNCONFIRMED))
      return { ok: true }
    }, 'Could not send the reply.')

  async function bulkArchiveInboxNoise(
    request: InMailbox & { views?: unknown; limit?: unknown },
  ): Promise<InboxBulkArchiveResult> {
    const { accountId, businessId } = request
    const log = timedLog(logTelemetry, 'inbox_bulk_archive')
    const asked = new Set(Array.isArray(request.views) ? request.views : INBOX_NOISE_VIEWS)
    const views = [...asked].filter(view => INBOX_NOISE_VIEWS.includes(view))
    if (views.length === 0) return refuse('No valid noise views to clean.')
    if (!(await googleCaller(needs))) return refuse(SIGNED_OUT)

    const limit = Number(request.limit) || MOST_ROWS
    const total = { archived: 0, failed: 0 }
    const byView: NonNullable<InboxBulkArchiveResult['byView']> = {}
    const unlisted: (string | undefined)[] = []
    for (const view of views) {
      const { ok, messages, error } = await loadInboxSnapshot({ view, limit, accountId, businessId })
      if (!ok) unlisted.push(error)
      const counts = { found: messages.length, archived: 0, failed: 0 }
      byView[view] = counts
      for (const { id } of messages) {
        const outcome = (await runInboxAction({ action: 'archive', id, accountId, businessId })).ok
          ? 'archived'
          : 'failed'
        counts[outcome]++
        total[outcome]++
      }
    }
    const ok = unlisted.length < views.length
    log({ ok, ...total, viewCount: views.length })
    return { ok, ...total, byView, ...(!ok && { error: unlisted[0] }) }
  }

  return { loadInboxSnapshot, loadInboxMessageDetail, runInboxAction, runInboxSend, bulkArchiveInboxNoise }
}

/** The id becomes part of a route. */
function checkMessageId(given: unknown): string {
  const id = asText(given).trim()
  if (!/^[\w-]+$/.test(id)) throw new Error('A valid message id is required.')
  return id
}

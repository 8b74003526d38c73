/**
 * What an engine may do in the person's calendar and mail: add an event, and save the draft of a reply. Nothing is ever
 * sent from here.
 */
import type { Result } from '../../../types'
import type { GetConfigPayload } from '../../account/configuration'
import type { GoogleApiJson } from '../../backend/apiJson'
import { demand, messageOf } from '../../base/errors'
import { textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import type { GoogleContext, GuardOptions } from '../../integrations/google/sessionGuard'

export interface AgentAppHandsNeeds {
  googleSessionGuard: {
    /** Refuses when another account is signed in than the context's, before the work or after it. */
    run<Answer extends Result>(
      context: GoogleContext,
      work: () => Promise<Answer>,
      options: GuardOptions,
    ): Promise<Answer | Result>
  }
  createDesktopCalendarEvent: (event: Record<string, unknown>) => Promise<Result>
  getConfigPayloadAsync: GetConfigPayload
  googleApiJson: GoogleApiJson
}

const LONGEST_RECIPIENT = 2000
const LONGEST_SUBJECT = 1000
const LONGEST_BODY = 100_000

export function createAgentAppHands(needs: AgentAppHandsNeeds) {
  const { googleSessionGuard, createDesktopCalendarEvent, getConfigPayloadAsync, googleApiJson } = needs

  async function saveGmailDraft(draft: object, businessId?: string): Promise<Result> {
    const { authToken: token, backendUrl } = await getConfigPayloadAsync({ includeCli: false })
    if (!token) throw new Error('Sign in to Nuvro before saving Gmail drafts.')
    const saved = await googleApiJson(backendUrl, '/api/integrations/gmail/drafts', {
      method: 'POST',
      token,
      body: draft,
      businessId,
      timeoutMs: 10_000,
    })
    const { draft_id, message_id } = isRecord(saved) ? saved : {}
    if (!draft_id) throw new Error('Gmail did not confirm a saved draft. Check Drafts before trying again.')
    return {
      ok: true,
      ...{ draft_id, message_id, status: 'drafted', sent: false, requires_send_approval: true },
    }
  }

  /** Never fails; what it refuses is in the answer. */
  return async function runAgentAppHands(
    operation: string,
    args: Record<string, unknown>,
    google: GoogleContext = { ok: true },
  ): Promise<Result> {
    if (!google.ok) return { ok: false, error: google.error }
    const { businessId } = google
    return googleSessionGuard.run(
      google,
      async () => {
        if (operation === 'calendar_add') return createDesktopCalendarEvent({ ...args, businessId })
        if (operation !== 'gmail_draft')
          return { ok: false, error: 'Unsupported app action. Sending requires explicit user approval.' }
        try {
          return await saveGmailDraft(draftFrom(args), businessId)
        } catch (error) {
          return { ok: false, error: messageOf(error) || 'Could not save the Gmail draft.' }
        }
      },
      { isWrite: true },
    )
  }
}

/** The fields of a draft and nothing else: an engine can't ask for more, such as for sending it. */
function draftFrom(args: Record<string, unknown>) {
  const to = textOf(args.to).trim()
  const subject = textOf(args.subject)
  const body = textOf(args.body)
  const account = args.account_id || args.accountId
  demand(isLine(to, LONGEST_RECIPIENT), 'A valid recipient is required.')
  demand(isLine(subject, LONGEST_SUBJECT), 'A valid subject is required.')
  demand(body.trim() && body.length <= LONGEST_BODY, 'A reply body of up to 100,000 characters is required.')
  demand(!account || /^[a-z\d-]{1,32}$/.test(textOf(account).trim()), 'A valid Gmail account is required.')
  const replyTo = ['thread_id', 'reply_to_message_id'].flatMap(field => {
    const id = args[field] ?? null
    demand(id === null || /^[\w-]{1,200}$/.test(textOf(id)), `A valid ${field} is required.`)
    return id === null ? [] : [[field, id]]
  })
  return {
    to,
    subject,
    body,
    ...(account ? { account_id: textOf(account).trim() } : {}),
    ...Object.fromEntries(replyTo),
  }
}

const isLine = (text: string, longest: number) =>
  text.trim() !== '' && text.length <= longest && !/[\r\n]/.test(text)

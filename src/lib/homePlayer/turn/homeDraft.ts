/** A reply to an email, in two steps: the model picks the email, then writes only the body. It never sends anything. */
import type { HomeDraft } from '../../../types'
import type { Answer, HomeAnswer } from '../helper/answers'
import type { Checks } from '../helper/checks'
import type { ModelMessage } from '../helper/protocol'
import { asStep } from '../helper/stoppable'
import { cleanDraftBody } from '../knobs/draftBody'
import { draftBrief, draftFrame, firstWord, isNoReply } from '../knobs/draftFrame'
import { draftOptions, readDraftPlan } from '../knobs/draftPlan'
import { DRAFT_MAX_TOKENS, DRAFT_PLAN_MAX_TOKENS } from '../knobs/limits'
import { firstLine } from '../knobs/modelText'
import { draftSentences, REASON_NOTE } from '../knobs/reasonCheck'
import type { HomeMailFacts, ReplyableEmail } from '../mail/mailFacts'
import { isCapped, plainAnswer, type TextListeners } from './plainAnswer'

export interface HomeDraftRequest {
  /** The emails from which the model picks. */
  pool: ReplyableEmail[]
  /** The person has chosen the only email in the pool. */
  forced: boolean
  request: string
  /** The request plus the addressee that the model found in it. */
  hint: string
  what: string
  mail: HomeMailFacts
  /** Used if the request turns out to be a question. */
  plainMessages: ModelMessage[]
}

export interface DraftListeners extends TextListeners {
  /** Called before any text of the draft. */
  onDraft(card: HomeDraft): void
  onNote(note: { note: string; flagged: string[] }): void
}

export interface DraftRun extends DraftListeners {
  player: { answer: Answer } & Pick<Checks, 'checkReason'>
  messages: ModelMessage[]
  draft: HomeDraftRequest
  owner: string
}

export async function runHomeDraft(
  run: DraftRun,
  signal: AbortSignal,
): Promise<HomeAnswer & { drafted: boolean }> {
  const { player, messages, draft, owner, onText } = run
  const { request, what } = draft

  const planned = await askForPlan(run, signal)
  const plan = readDraftPlan(planned.text, draft.pool) ?? (draft.forced ? { pick: 0, instruction: '' } : null)
  if (!plan) {
    if (isCapped(planned, DRAFT_PLAN_MAX_TOKENS))
      return { ...(await plainAnswer(player.answer, draft.plainMessages, run, signal)), drafted: false }
    onText(planned.text.trim())
    return { ...planned, drafted: false }
  }

  const email = draft.pool[plan.pick]!
  const { to, toFirst, subject, greeting, signoff } = draftFrame(email, owner)
  const options = draftOptions(draft.hint, draft.mail, email).map(optionOf)
  run.onDraft({ to, subject, id: email.id, noReply: isNoReply(email), options })
  onText(`${greeting}\n\n`)

  const brief = draftBrief({
    email,
    request,
    to: toFirst || to,
    instruction: plan.instruction || what || request,
    mustSay: request.toLowerCase().includes(what.toLowerCase()) ? what : '',
  })
  const written = await writeBody(
    run,
    [...messages, { role: 'assistant', content: firstLine(planned.text) }, { role: 'user', content: brief }],
    signal,
  )
  if (signoff) onText(`\n\n${signoff}`)

  const { added } = await player.checkReason(request, written.text)
  signal.throwIfAborted()
  const flagged = draftSentences(written.text).filter((_, index) => added?.includes(index))
  if (flagged.length > 0) run.onNote({ note: REASON_NOTE, flagged })
  return { ...written, tokens: planned.tokens + written.tokens, drafted: true }
}

/** The plan is a single line, so the model is stopped after it. */
async function askForPlan({ player, messages }: DraftRun, signal: AbortSignal): Promise<HomeAnswer> {
  let text = ''
  let tokens = 0
  const isWhole = () => /\S[^\n]*\n/.test(text)
  try {
    const result = await asStep(signal, () => {
      const planning = player.answer({
        messages,
        maxTokens: DRAFT_PLAN_MAX_TOKENS,
        onDelta(piece) {
          if (isWhole()) return
          text += piece
          tokens++
          if (isWhole()) planning.child.kill()
        },
      })
      return planning
    })
    return { ...result, text }
  } catch (failure) {
    if (signal.aborted || !isWhole()) throw failure
    return { text, tokens, finish: 'stop', path: 'warm' }
  }
}

/** The returned `text` is exactly what was shown. */
async function writeBody({ player, owner, onText }: DraftRun, messages: ModelMessage[], signal: AbortSignal) {
  const names = [owner, firstWord(owner)].filter(Boolean)
  let written = ''
  let shown = ''

  function show(final: boolean): void {
    const body = cleanDraftBody(written, { final, names })
    if (body.length <= shown.length || !body.startsWith(shown)) return
    onText(body.slice(shown.length))
    shown = body
  }
  function onDelta(piece: string): void {
    written += piece
    show(false)
  }

  const result = await asStep(signal, () => player.answer({ messages, maxTokens: DRAFT_MAX_TOKENS, onDelta }))
  show(true)
  if (!shown.trim()) throw new Error('No draft came back.')
  return { ...result, text: shown }
}

const optionOf = (email: ReplyableEmail) => ({
  id: email.id,
  to: email.name || email.address,
  subject: email.subject,
  when: email.when,
  noReply: isNoReply(email),
})

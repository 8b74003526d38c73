/**
 * One answer of the teammate. The model decides what is wanted: opening something, drafting a reply, or a plain answer.
 */
import type { Checks } from '../helper/checks'
import type { ModelMessage } from '../helper/protocol'
import { type Stoppable, stoppable } from '../helper/stoppable'
import { draftPlaces, draftTurnText, pickDraftCandidates } from '../knobs/draftPlan'
import type { HomeIntent } from '../knobs/intentCheck'
import { buildSystemPrompt, type PromptFacts } from '../knobs/systemPrompt'
import { type DraftListeners, type DraftRun, type HomeDraftRequest, runHomeDraft } from './homeDraft'
import type { InstalledApp } from './installedApps'
import { type OpenTarget, openReply, resolveOpenTarget } from './openTarget'
import { plainAnswer } from './plainAnswer'

export interface Opener {
  listApps(): Promise<InstalledApp[]>
  openApp(target: OpenTarget): Promise<void>
}

export interface HomeTurn extends PromptFacts, DraftListeners, Opener {
  player: DraftRun['player'] & Pick<Checks, 'checkIntent'>
  /** Oldest first. The last one is the person's question. */
  history: ModelMessage[]
  /** The name under drafts. */
  owner: string
  /** The email that the person has chosen for a draft. */
  target?: string
  /** False when the model speaks for another teammate. */
  personalTools: boolean
}

export interface HomeTurnResult {
  tokens: number
  tokens_per_sec?: number
  /** `code` if no model wrote the reply. */
  path: 'warm' | 'cold' | 'code'
  drafted?: boolean
  open?: { kind: OpenTarget['kind']; ok: boolean }
}

export const runHomeTurn = (turn: HomeTurn): Stoppable<HomeTurnResult> =>
  stoppable<HomeTurnResult>(async signal => {
    const intent = turn.personalTools && !turn.target ? await intentOf(turn) : null
    signal.throwIfAborted()
    if (intent?.open) return open(turn, intent.target, signal)
    const { messages, draft } = buildHomeTurn(turn, intent)
    return draft
      ? runHomeDraft({ ...turn, messages, draft }, signal)
      : plainAnswer(turn.player.answer, messages, turn, signal)
  })

async function intentOf({ player, history }: HomeTurn): Promise<HomeIntent | null> {
  const before = history.slice(0, -1)
  const earlier = {
    owner: before.findLast(({ role }) => role === 'user')?.content ?? '',
    reply: before.at(-1)?.role === 'assistant' ? before.at(-1)!.content : '',
  }
  return (await player.checkIntent(history.at(-1)!.content, { earlier })).intent
}

async function open(
  { listApps, openApp, onText }: HomeTurn,
  named: string,
  signal: AbortSignal,
): Promise<HomeTurnResult> {
  const target = resolveOpenTarget(named, await listApps())
  signal.throwIfAborted()
  const ok = await openApp(target).then(
    () => true,
    () => false,
  )
  signal.throwIfAborted()
  onText(openReply(target, ok))
  return { tokens: 0, path: 'code', open: { kind: target.kind, ok } }
}

function buildHomeTurn(
  turn: HomeTurn,
  intent: Exclude<HomeIntent, { open: true }> | null,
): { messages: ModelMessage[]; draft?: HomeDraftRequest } {
  const { mail, history, target } = turn
  const plainMessages: ModelMessage[] = [{ role: 'system', content: buildSystemPrompt(turn) }, ...history]
  const chosen = target ? mail?.replyable.find(({ id }) => id === target) : undefined
  if (!mail || !(chosen || intent?.write)) return { messages: plainMessages }

  const request = history.at(-1)!.content
  const hint = [request, intent?.to].filter(Boolean).join(' ')
  const content = chosen
    ? draftTurnText(request, [chosen], '')
    : draftTurnText(request, pickDraftCandidates(hint, mail), draftPlaces(mail))
  const pool = chosen ? [chosen] : mail.replyable
  return {
    messages: plainMessages.with(-1, { role: 'user', content }),
    draft: {
      pool,
      forced: chosen !== undefined,
      request,
      hint,
      what: intent?.what ?? '',
      mail,
      plainMessages,
    },
  }
}

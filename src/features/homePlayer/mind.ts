/** One mind for the windows and for private listening. Ideas never reach the log, and errors' texts never a window. */
import type { MainBridge, Payload } from '../../../bridge/main'
import type { PrivateMind } from '../../lib/ambient/service/contract'
import { refuse } from '../../lib/base/answers'
import { hasText } from '../../lib/base/json/fields'
import type { LocalMind } from '../../lib/homePlayer/mind/localMind'
import { isMindId } from '../../lib/homePlayer/mind/mindId'
import type { PageMessage } from '../../lib/security/pages'
import type { TelemetryFields } from '../../lib/telemetry/logTelemetry'
import type { MindIdea, MindResult } from '../../types'

export interface MindNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  /** Called at the first use, and again after a failure. */
  create: () => Promise<LocalMind>
  log: (kind: string, fields: TelemetryFields) => void
  /** Tells every window that there is a new card. */
  broadcast: () => void
}

export interface SharedMind {
  /** For a private listening session, which logs its own cards. Ending it leaves the mind open. */
  ambient(): Promise<PrivateMind>
  /** Called when the model is uninstalled: a helper that has loaded it would keep it in memory. */
  unloadModel(): Promise<void>
  /** Settles when the queued work is done and the model's helper has ended. */
  close(): Promise<void>
}

export function registerMindIpc({ bridge, isTrustedSender, create, log, broadcast }: MindNeeds): SharedMind {
  const answering = new Set<string>()
  let made: Promise<LocalMind> | undefined
  let closing: Promise<void> | undefined

  async function getMind(): Promise<LocalMind> {
    if (closing) throw new Error('Mind is closing.')
    made ??= create().catch(error => {
      made = undefined
      throw error
    })
    return made
  }

  async function add(said: string): Promise<MindIdea> {
    const card = await (await getMind()).addIdea(said)
    broadcast()
    return card
  }

  const guarded =
    <Asked>(work: (payload: Asked, message: PageMessage) => Promise<Omit<MindResult, 'ok'>>) =>
    async (payload: Asked, message: PageMessage): Promise<MindResult> => {
      if (!isTrustedSender(message)) return refuse('Mind is unavailable in this window.')
      try {
        return { ok: true, ...(await work(payload, message)) }
      } catch {
        log('mind_error', { ok: false })
        return refuse('Olni could not finish on this Mac. Please try again.')
      }
    }

  bridge.handle(
    'mindList',
    guarded(async () => ({ cards: (await getMind()).cards() })),
  )
  bridge.handle('mindAdd', guarded(addTyped))
  bridge.handle(
    'mindVote',
    guarded(async ({ id, vote }) => ({ vote: await (await getMind()).vote(id, vote) })),
  )
  bridge.handle('mindAsk', guarded(ask))

  async function addTyped({ said }: Payload<'mindAdd'>) {
    if (!hasText(said) || said.length > 8000) throw new Error('Invalid idea')
    const startedAt = Date.now()
    const card = await add(said)
    const words = said.trim().split(/\s+/).length
    log('mind_card', {
      ok: true,
      ms: Date.now() - startedAt,
      shape: card.shape,
      move: card.thinking.move,
      words,
    })
    return { card }
  }

  async function ask({ id, question, requestId }: Payload<'mindAsk'>, { sender }: PageMessage) {
    if (!hasText(question) || question.length > 4000 || !isMindId(requestId))
      throw new Error('Invalid question')
    const key = `${sender.id}:${requestId}`
    if (answering.has(key)) throw new Error('Already answering')
    answering.add(key)
    try {
      const startedAt = Date.now()
      const onText = (text: string) => bridge.push(sender, 'onMindText', { id, requestId, text })
      const answer = await (await getMind()).ask(id, question, { onText })
      log('mind_chat', { ok: true, ms: Date.now() - startedAt })
      return { answer }
    } finally {
      answering.delete(key)
    }
  }

  /** A mind that couldn't be created has nothing to stop. */
  const running = () => made?.catch(() => undefined)

  return {
    ambient: async () => ({ ...(await getMind()), addIdea: add, close() {} }),
    unloadModel: async () => (await running())?.unloadModel(),
    close: () => (closing ??= (async () => (await running())?.close())()),
  }
}

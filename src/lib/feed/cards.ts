/** Pages of cards, and the person's decision on one. */
import { randomBytes } from 'node:crypto'
import type { FeedFilter } from '../../types'
import { type Fields, textOf, trimmedTextOf } from '../base/json/fields'
import { answered, FEED_VERSION, type FeedAnswer, failed, NOT_READY, SIGNED_OUT } from './answers'
import { cardRoute, post } from './business/backendCall'
import { createRunLine, type RunLine } from './business/runLine'
import { safeCardId } from './inputs'
import type { Operation, OperationNeeds } from './operation'
import type { CloudSource, LocalSource } from './source'

const FILTERS: FeedFilter[] = ['all', 'needs_decision', 'working', 'done']
const PAGE_SIZE = '20'

const LACKS_PROOF =
  /The task was not accepted: (meaningful proof required: proof (needs concrete evidence|must name)|nuvro task accept: proof required)/i
const SEND_BACK = 'This result needs a passing check. Open its checks and choose “Send back for a check”.'

export function createCards(needs: OperationNeeds, hasTeam: (projectPath: string) => Promise<boolean>) {
  const { tool, remote, element, whoIsIn, now } = needs
  /** A line for each person and business: approvals go out in their person's name, or wait until they are back. */
  const runLines = new Map<string, RunLine>()

  return {
    async cards(source, asked) {
      const filter = FILTERS.find(known => known === asked.filter) ?? 'all'
      const cursor = textOf(asked.cursor)
      if (source.kind === 'local') return localPage(source, filter, cursor)
      return (await element.cards(source, filter, cursor)) ?? routePage(source, filter, cursor)
    },

    async decide(source, { choice, ...asked }) {
      const cardId = safeCardId(asked.cardId)
      if (!cardId || (choice !== 'approve' && choice !== 'dismiss'))
        return failed(400, 'That card cannot be decided.')
      if (source.kind === 'cloud') {
        const key = trimmedTextOf(asked.key) || `k-${now().toString(36)}-${randomBytes(4).toString('hex')}`
        return (await runLineOf(source)).decide(cardId, choice, key)
      }
      const answer = await tool.run(source, 'decide', { words: [cardId, choice] })
      const accepts = choice === 'approve' && cardId.endsWith(':accept')
      return accepts && !answer.ok && LACKS_PROOF.test(answer.message)
        ? { ...answer, message: SEND_BACK }
        : answer
    },
  } satisfies Record<string, Operation>

  async function localPage(source: LocalSource, filter: FeedFilter, cursor: string): Promise<FeedAnswer> {
    if (!(await hasTeam(source.projectPath).catch(() => true))) return { ...failed(404), noTeam: true }
    const flags = [
      ...(filter === 'all' ? [] : ['--filter', filter]),
      ...(cursor && !cursor.startsWith('-') ? ['--cursor', cursor] : []),
    ]
    return asPage(await tool.read(source, 'cards', { flags }))
  }

  async function routePage(source: CloudSource, filter: FeedFilter, cursor: string): Promise<FeedAnswer> {
    const query = new URLSearchParams({ limit: PAGE_SIZE, filter, ...(cursor && { cursor }) })
    const answer = asPage(await remote(source, `/cards?${query}`))
    if (!answer.ok) return answer
    const line = await runLineOf(source)
    line.observe(answer.data.cards, answer.data.counts, filter === 'working')
    // Before the pump: this page doesn't know what the pump sends, and would offer such a card for decision again.
    const cards = line.patchWaiting(answer.data.cards)
    void line.pump()
    return answered({ ...answer.data, cards })
  }

  async function runLineOf(source: CloudSource): Promise<RunLine> {
    const person = await whoIsIn()
    const lineKey = `${person} ${source.key}`
    const line =
      runLines.get(lineKey) ??
      createRunLine({
        now,
        send: async (cardId, choice, key) =>
          (await whoIsIn()) === person
            ? remote(source, cardRoute(cardId, 'decide'), post({ choice, idempotency_key: key }))
            : SIGNED_OUT,
      })
    runLines.set(lineKey, line)
    return line
  }
}

function asPage(answer: FeedAnswer): FeedAnswer<Fields & { cards: unknown[] }> {
  if (!answer.ok) return answer
  const { version, cards } = answer.data
  return version === FEED_VERSION && Array.isArray(cards) ? answered({ ...answer.data, cards }) : NOT_READY
}

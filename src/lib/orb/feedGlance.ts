/**
 * The orb's quick look at a local project's feed. A turn never waits long for it: a slow result serves the next turn.
 */
import { createSingleFlights } from '../base/async/singleFlight'
import { isRecent } from '../base/durations'
import { type Fields, listOf, numberOf, recordOf, textOf, trimmedTextOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { oneLine } from '../base/text/plainText'

export interface OrbFeedGlanceNeeds {
  readCards: (projectPath: string) => Promise<{ ok: boolean; data?: unknown; noTeam?: boolean }>
  now?: () => number
}

export type OrbFeedGlance = ReturnType<typeof createOrbFeedGlance>
type Glance = { ok: boolean } & Fields

const FEED_GLANCE_TIMEOUT_MS = 400
const FEED_GLANCE_TTL_MS = 30_000
const FEED_GLANCE_MAX_CARDS = 3
const FEED_GLANCE_MAX_ENTRIES = 20

export function createOrbFeedGlance({ readCards, now = Date.now }: OrbFeedGlanceNeeds) {
  /** Oldest first. */
  const kept = new Map<string, { glance: Glance; at: number }>()
  const onceAtATime = createSingleFlights<Glance>()

  async function readAndKeep(projectPath: string): Promise<Glance> {
    const answer = await readCards(projectPath).catch(() => undefined)
    const glance = answer?.ok
      ? summarizeFeedPage(answer.data)
      : answer?.noTeam
        ? { ...summarizeFeedPage({}), noTeam: true }
        : { ok: false, unavailable: true }
    kept.delete(projectPath)
    kept.set(projectPath, { glance, at: now() })
    for (const old of [...kept.keys()].slice(0, -FEED_GLANCE_MAX_ENTRIES)) kept.delete(old)
    return glance
  }

  return {
    async read(payload: unknown): Promise<Glance> {
      const asked = recordOf(payload)
      const projectPath = trimmedTextOf(asked.projectPath)
      if (asked.kind === 'cloud') return { ok: false, skipped: 'business' }
      if (!projectPath) return { ok: false, skipped: 'no-project' }
      const known = kept.get(projectPath)
      if (known && isRecent(known.at, FEED_GLANCE_TTL_MS, now())) return { ...known.glance, cached: true }
      return Promise.race([
        onceAtATime(projectPath, () => readAndKeep(projectPath)),
        new Promise<Glance>(resolve =>
          setTimeout(resolve, FEED_GLANCE_TIMEOUT_MS, { ok: false, timedOut: true }),
        ),
      ])
    },
  }
}

function summarizeFeedPage(data: unknown): Glance {
  const page = recordOf(data)
  const counts = recordOf(page.counts)
  const cards = listOf(page.cards)
    .filter(isRecord)
    .map(card => ({
      title: oneLine(textOf(card.title || card.body), 80),
      author: oneLine(textOf(recordOf(card.author).name), 40) || 'Team',
      needsDecision: waitsForPerson(card),
      state: textOf(card.state),
    }))
  return {
    ok: true,
    goal: oneLine(textOf(recordOf(page.theme).text), 140) || null,
    waitingOnYou: countOf(counts.needs_decision) ?? cards.filter(card => card.needsDecision).length,
    working: countOf(counts.working) ?? cards.filter(card => card.state === 'working').length,
    cards: cards.filter(card => card.title).slice(0, FEED_GLANCE_MAX_CARDS),
  }
}

const waitsForPerson = ({ needs_decision, kind, decision }: Fields) =>
  needs_decision === true && kind !== 'update' && kind !== 'result' && !isRecord(decision)

function countOf(value: unknown): number | null {
  const count = numberOf(value)
  return count !== null && count >= 0 ? Math.floor(count) : null
}

/** A quick look at a project's feed, for when its view hasn't been open yet. */
import { createStore } from 'zustand/vanilla'
import type { Project } from '../../../types'
import { within } from '../../base/async/within'
import { numberOf, recordOf, trimmedTextOf } from '../../base/json/fields'
import { each, text } from '../view/read/rules'
import type { FeedCardSummary } from './feedSnapshotRelay'

export interface FeedGlance {
  goal: string | null
  waitingOnYou: number
  working: number
  noTeam: boolean
  cards: FeedCardSummary[]
}

const WAIT_MS = 500

export function normalizeFeedGlance(answer: unknown): FeedGlance | null {
  const raw = recordOf(answer)
  if (raw.ok !== true) return null
  const cards = each(raw.cards, card => {
    const { title, author, needsDecision, state } = recordOf(card)
    const words = text(title)
    return words
      ? {
          title: words,
          author: text(author) ?? 'Team',
          needsDecision: needsDecision === true,
          state: trimmedTextOf(state),
        }
      : null
  })
  return {
    goal: text(raw.goal),
    waitingOnYou: numberOf(raw.waitingOnYou) ?? 0,
    working: numberOf(raw.working) ?? 0,
    noTeam: raw.noTeam === true,
    cards,
  }
}

export function createFeedGlances(
  read: (project: { projectPath: string; kind: string }) => Promise<unknown>,
) {
  /** Each project's latest glance, by path. */
  const glances = createStore<Record<string, FeedGlance>>(() => ({}))

  /** After a failed or slow read, the last glance stands in. */
  async function readFeedGlance(
    { path, kind = 'local' }: Partial<Pick<Project, 'path' | 'kind'>>,
    waitMs = WAIT_MS,
  ): Promise<FeedGlance | null> {
    const projectPath = path?.trim()
    if (!projectPath || kind === 'cloud') return null
    const glance = normalizeFeedGlance(
      await within(
        waitMs,
        read({ projectPath, kind }).catch(() => null),
      ),
    )
    if (glance) glances.setState({ [projectPath]: glance })
    return glances.getState()[projectPath] ?? null
  }

  return { glances, readFeedGlance }
}

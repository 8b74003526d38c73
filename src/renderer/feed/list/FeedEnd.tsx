import { useStore } from 'zustand'
import { NOBODY_AWAKE } from '../../../lib/feed/view/words/statusLines'
import type { FeedFilter } from '../../../types'
import { Button, KeyCap } from '../../ui'
import { FeedOrb, Problem } from '../parts'
import { useCards, useFeed, useMembers, useView } from '../sessionContext'
import { FeedSkeleton } from './waiting'

export interface FocusMember {
  slug: string
  name: string
}

const LAST_WORDS: Record<FeedFilter, { empty: string; end: string }> = {
  all: { empty: 'No cards yet', end: 'You are up to date' },
  needs_decision: { empty: 'Nothing needs you', end: 'That is all that needs you' },
  working: {
    empty: 'Nobody is working on a card. Approve one to begin',
    end: 'That is all the work under way',
  },
  done: { empty: 'Finished work will be here, with its proof', end: 'That is all the finished work' },
}

const KEYS = { 'J K': 'Move', A: 'Approve', E: 'Talk', X: 'Dismiss', T: 'Team' }

/** Under the last card: the next page, or the way to more. */
export function FeedEnd({ focusMember }: { focusMember?: FocusMember }) {
  const { lists, rounds, view, rows } = useFeed()
  const filter = useView(state => state.filter)
  const error = useView(state => state.more.error)
  const hasMore = useCards(state => state.lists[filter].nextCursor !== null)
  const isEmpty = useCards(() => rows().length === 0)
  const isThinking = useStore(rounds.state, ({ place }) => place !== null)
  const rest = useStore(rounds.state, round => round.rest)
  const isNobodyOn = useMembers()?.every(({ on }) => !on) ?? false
  const lastWords = LAST_WORDS[filter][isEmpty ? 'empty' : 'end']

  if (hasMore && !error) return <FeedSkeleton rows={1} />
  if (hasMore)
    return (
      <div className="feed-end">
        <Problem>{error}</Problem>
        <Button onClick={lists.loadMore}>Try again</Button>
      </div>
    )
  if (filter !== 'all') return <p className="feed-end">{lastWords}</p>
  return (
    <div className="feed-end">
      <FeedOrb resting={!isThinking} />
      <p role="status">
        {isThinking ? 'The team is thinking' : isNobodyOn ? NOBODY_AWAKE : (rest ?? lastWords)}
      </p>
      {isThinking ? (
        <Button onClick={rounds.stop}>Stop</Button>
      ) : isNobodyOn ? (
        <Button onClick={() => view.setState({ isTeamOpen: true })}>Show the team</Button>
      ) : (
        <Button onClick={() => rounds.ping('more', focusMember?.slug)}>
          Ask {focusMember?.name ?? 'the team'} for more
        </Button>
      )}
      <ul className="feed-keys" aria-label="Keys">
        {Object.entries(KEYS).map(([key, does]) => (
          <li key={key}>
            <KeyCap>{key}</KeyCap> {does}
          </li>
        ))}
      </ul>
    </div>
  )
}

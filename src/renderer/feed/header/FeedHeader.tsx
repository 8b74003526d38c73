import { Sparkles } from 'lucide-react'
import { useStore } from 'zustand'
import type { FeedFilter } from '../../../types'
import { Button } from '../../ui'
import { Dots } from '../parts'
import { useCards, useFeed, useView } from '../sessionContext'
import { Shelf } from '../team/Shelf'
import { TeamMarks, TeamWakePanel } from '../team/TeamWakePanel'
import { FeedSettingsButton } from './FeedSettings'
import { FeedThemeHeadline } from './FeedThemeHeadline'
import './header.css'

const FILTERS: [FeedFilter, string][] = [
  ['all', 'All'],
  ['needs_decision', 'Needs you'],
  ['working', 'Working'],
  ['done', 'Done'],
]

export function FeedHeader({ workingMembers }: { workingMembers: ReadonlySet<string> }) {
  const { rounds, saveTheme, setFilter, askForIdeas } = useFeed()
  const theme = useView(state => state.theme)
  const themeError = useView(state => state.themeError)
  const chosen = useView(state => state.filter)
  const counts = useView(state => state.counts)
  const isTeamOpen = useView(state => state.isTeamOpen)
  const isEmpty = useCards(({ lists }) => lists.all.status === 'ready' && lists.all.ids.length === 0)
  const isThinking = useStore(rounds.state, ({ place }) => place !== null)

  return (
    <header className="feed-header">
      <div className="feed-column">
        <small className="feed-what">Element · what your team finds, asks and finishes</small>
        <div className="feed-header-top">
          {theme && (theme.text || theme.canEdit) ? (
            <FeedThemeHeadline theme={theme} error={themeError} autoFocus={isEmpty} onSave={saveTheme} />
          ) : (
            <h1 className="feed-theme">Element</h1>
          )}
          <div className="feed-header-buttons">
            <Button
              className="feed-ask"
              aria-label={isThinking ? 'Stop thinking' : undefined}
              icon={isThinking ? <Dots /> : <Sparkles />}
              onClick={isThinking ? rounds.stop : askForIdeas}
            >
              {isThinking ? 'Stop' : 'Ask for ideas'}
            </Button>
            <FeedSettingsButton />
          </div>
        </div>
        <div className="feed-header-bar">
          <nav aria-label="Filter">
            {FILTERS.map(([filter, label]) => (
              <Button
                key={filter}
                look="quiet"
                aria-pressed={filter === chosen}
                onClick={() => setFilter(filter)}
              >
                {label} {filter !== 'all' && Boolean(counts[filter]) && <small>{counts[filter]}</small>}
              </Button>
            ))}
          </nav>
          <TeamMarks workingMembers={workingMembers} />
        </div>
        {isTeamOpen && <TeamWakePanel workingMembers={workingMembers} />}
        <Shelf />
      </div>
    </header>
  )
}

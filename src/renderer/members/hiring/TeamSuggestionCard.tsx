import { useEffect, useState } from 'react'
import { DAY_MS } from '../../../lib/base/durations'
import { recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import type { TeamHireSuggestion, TeamRetireSuggestion } from '../../../types'
import { useWorkbench } from '../../frame'
import { Button, startPolling } from '../../ui'
import { saveErrorText } from '../../ui/plainErrorText'
import { windowStorage } from '../../windowStorage'
import '../offer.css'

const SNOOZED_KEY = 'tarquen:team-suggestions-snoozed:v1'
const SNOOZE_MS = 14 * DAY_MS
const POLL_MS = 300_000

export interface TeamSuggestionCardProps {
  projectPath: string
  onHire: (name: string) => Promise<void>
  /** Leads to where the teammate is archived, beside the work that it still owns. */
  onReview: (slug: string) => void
}

/** Suggests a teammate for the kind of job that the person keeps asking for, or letting a forgotten one go. */
export function TeamSuggestionCard({ projectPath, onHire, onReview }: TeamSuggestionCardProps) {
  const { bridge } = useWorkbench()
  const [suggestion, setSuggestion] = useState<TeamHireSuggestion | TeamRetireSuggestion | null>()
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState('')
  useEffect(() => {
    let isWanted = true
    async function ask(): Promise<void> {
      const answer = await bridge.teamSuggestions(projectPath).catch(() => undefined)
      if (isWanted) setSuggestion([answer?.hire, answer?.retire].find(one => one && !isSnoozed(one.id)))
    }
    void ask()
    const stopPolling = startPolling(ask, POLL_MS)
    return () => {
      isWanted = false
      stopPolling()
    }
  }, [bridge, projectPath])
  if (!suggestion) return null
  const { id, kind, name } = suggestion

  function snooze(): void {
    windowStorage.write(SNOOZED_KEY, JSON.stringify({ ...readSnoozed(), [id]: Date.now() + SNOOZE_MS }))
    setSuggestion(undefined)
  }
  async function hire(): Promise<void> {
    setBusy(true)
    setError('')
    await onHire(name).then(snooze, failure => setError(saveErrorText(failure, 'Could not create teammate.')))
    setBusy(false)
  }
  return (
    <section className="members-offer" data-team-suggestion={kind}>
      <strong>{kind === 'hire' ? `Hire a ${name.toLowerCase()}?` : `Archive ${name}?`}</strong>
      <p>{reasonFor(suggestion)}</p>
      {error && <p role="alert">{error}</p>}
      <footer>
        {kind === 'hire' ? (
          <Button size="small" busy={isBusy} onClick={hire}>
            Hire
          </Button>
        ) : (
          <Button
            size="small"
            onClick={() => {
              onReview(suggestion.slug)
              snooze()
            }}
          >
            Review
          </Button>
        )}
        <Button size="small" look="quiet" onClick={snooze}>
          Not now
        </Button>
      </footer>
    </section>
  )
}

function reasonFor(suggestion: TeamHireSuggestion | TeamRetireSuggestion): string {
  if (suggestion.kind === 'hire')
    return `You asked about ${suggestion.job} ${suggestion.count} times in two weeks.`
  const { name, idleDays, neverMessaged } = suggestion
  return neverMessaged
    ? `You haven't written to ${name} for weeks.`
    : `You last wrote to ${name} ${idleDays} days ago.`
}

const isSnoozed = (id: string): boolean => Number(readSnoozed()[id]) > Date.now()
const readSnoozed = () => recordOf(jsonOf(windowStorage.read(SNOOZED_KEY) ?? ''))

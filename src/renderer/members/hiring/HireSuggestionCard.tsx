import { useEffect, useState } from 'react'
import { DAY_MS } from '../../../lib/base/durations'
import { recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import type { TeamHireSuggestion } from '../../../types'
import { useWorkbench } from '../../frame'
import { Button, startPolling } from '../../ui'
import { saveErrorText } from '../../ui/plainErrorText'
import { windowStorage } from '../../windowStorage'
import '../offer.css'

const SNOOZED_KEY = 'tarquen:team-suggestions-snoozed:v1'
const SNOOZE_MS = 14 * DAY_MS
const POLL_MS = 300_000

export interface HireSuggestionCardProps {
  projectPath: string
  onHire: (name: string) => Promise<void>
}

/** Suggests a teammate for the kind of job that the person keeps asking for. */
export function HireSuggestionCard({ projectPath, onHire }: HireSuggestionCardProps) {
  const { bridge } = useWorkbench()
  const [suggestion, setSuggestion] = useState<TeamHireSuggestion>()
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState('')
  useEffect(() => {
    let isWanted = true
    async function ask(): Promise<void> {
      const hire = (await bridge.teamSuggestions(projectPath).catch(() => undefined))?.hire
      if (isWanted) setSuggestion(hire && !(Number(readSnoozed()[hire.id]) > Date.now()) ? hire : undefined)
    }
    void ask()
    const stopPolling = startPolling(ask, POLL_MS)
    return () => {
      isWanted = false
      stopPolling()
    }
  }, [bridge, projectPath])
  if (!suggestion) return null
  const { id, name, job, count } = suggestion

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
    <section className="members-offer" data-team-suggestion="hire">
      <strong>Hire a {name.toLowerCase()}?</strong>
      <p>
        You asked about {job} {count} times in two weeks.
      </p>
      {error && <p role="alert">{error}</p>}
      <footer>
        <Button size="small" busy={isBusy} onClick={hire}>
          Hire
        </Button>
        <Button size="small" look="quiet" onClick={snooze}>
          Not now
        </Button>
      </footer>
    </section>
  )
}

const readSnoozed = () => recordOf(jsonOf(windowStorage.read(SNOOZED_KEY) ?? ''))

/** The answer to "what's moving", taken from the team's snapshot without a model. */
import type { GmSnapshot } from '../../../../types'

export function teamStatusDigest(snapshot: GmSnapshot | undefined): string[] {
  if (!snapshot || snapshot.empty) return ['Nothing moving yet. No team, no runs, clean slate today.']
  return [teamWorkingLine, latestFeedLine, teamWaitingLine].flatMap(line => line(snapshot) ?? [])
}

function teamWorkingLine({ roster, scoreboard }: GmSnapshot): string {
  const working = roster.filter(({ status }) => status === 'working')
  const [first] = working
  if (!first)
    return scoreboard?.ticks
      ? 'Nobody is running right now, but the team already worked today.'
      : 'All quiet. Nobody is running and nothing has happened today.'
  if (working.length === 1)
    return `${first.name} is working right now${first.workingOn ? `: ${first.workingOn}` : ''}.`
  const names = working.slice(0, 3).map(({ name }) => name)
  return `${working.length} of your people are working right now: ${names.join(', ')}.`
}

function latestFeedLine({ feed: [item] }: GmSnapshot): string | undefined {
  if (!item) return undefined
  const { member, kind, ok } = item
  const subject = item.title || item.content
  if (kind === 'result' && ok) return `Latest win: ${member} finished ${subject}.`
  if (kind === 'failed' || kind === 'result') return `Heads up: ${member} just failed ${subject}.`
  return kind === 'ask' ? `${member} is asking: ${subject}` : `Latest: ${member} — ${subject}.`
}

function teamWaitingLine({ roster, scoreboard }: GmSnapshot): string | undefined {
  const [first, ...others] = roster.filter(({ status }) => status === 'needs_you')
  if (first) {
    const more = others.length > 0 ? ` (+${others.length} more waiting)` : ''
    return first.workingOn
      ? `${first.name} needs you${more}: ${first.workingOn}.`
      : `${first.name} is waiting on you${more}.`
  }
  if (!scoreboard?.ticks) return undefined
  const { ticks, completed, failed } = scoreboard
  return `Today so far: ${ticks} ticks, ${completed} done${failed > 0 ? `, ${failed} failed` : ''}.`
}

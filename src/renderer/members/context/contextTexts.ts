/** Texts for the header and the side of a teammate's or a feature's chat. */

import { MINUTE_MS } from '../../../lib/base/durations'
import { pluralize } from '../../../lib/base/text/pluralize'
import type { NuvroLogEntry } from '../../../types'

export function shortAge(time: number | undefined, now = Date.now()): string {
  if (!time) return ''
  const minutes = Math.floor((now - time) / MINUTE_MS)
  const hours = Math.floor(minutes / 60)
  const days = Math.floor(hours / 24)
  if (minutes < 1) return 'now'
  if (hours < 1) return `${minutes}m ago`
  if (days < 1) return `${hours}h ago`
  return days < 7 ? `${days}d ago` : new Date(time).toLocaleDateString()
}

export const pursuitCountLine = (count: number, projectName?: string): string =>
  `${projectName || 'this project'} · ${count > 0 ? pluralize(count, 'pursuit') : 'no saved pursuit yet'}`

export function scoreColor(score: number): string {
  if (score >= 82) return 'var(--success)'
  return score >= 68 ? 'var(--gold-ink)' : 'var(--danger)'
}

export const nameInitials = (name: string | undefined): string =>
  [...(name || 'Member').trim()].slice(0, 2).join('').toUpperCase() || 'M'

export const runReceiptLabel = (path: string): string =>
  /nuvro\/runs\/[^/]+$/.exec(path)?.[0] ?? (path.split('/').filter(Boolean).slice(-2).join('/') || path)

export const logTime = ({ updatedAt, date }: NuvroLogEntry): string => shortAge(updatedAt) || date

export function deskActivitySummary([log]: readonly NuvroLogEntry[], lastUpdated?: number) {
  if (!log)
    return lastUpdated
      ? { label: `Thread ${shortAge(lastUpdated)}`, detail: 'Continue from the latest pursuit' }
      : { label: 'No activity yet', detail: 'First completed task will appear here' }
  return {
    label: log.updatedAt ? `Updated ${logTime(log)}` : log.date,
    detail:
      log.status === 'needs_followup'
        ? `Needs follow-up: ${log.ask || 'last task did not finish cleanly'}`
        : log.result || log.ask || 'Recent activity recorded',
  }
}

/** The beginning of a feature's documents, without what only names them. */
export const featureExcerpt = (content: string | null): string =>
  (content ?? '')
    .replace(/^(?:--- .* ---|---\n[\s\S]*?\n---)\s*/, '')
    .replace(/^--- (?:idea|build)\.md ---/, '')
    .trim()
    .slice(0, 900)

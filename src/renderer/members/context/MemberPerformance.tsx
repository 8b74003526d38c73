import type { CSSProperties } from 'react'
import './memberPerformance.css'
import type { TeamHubMemberPerformanceRating as Rating } from '../../../lib/teamHub/model'
import type { ProjectMemberLoopStatus } from '../../../types'
import { nameInitials, runReceiptLabel, scoreColor } from './contextTexts'

const scored = (score: number) =>
  ({ '--score': `${score}%`, '--score-color': scoreColor(score) }) as CSSProperties

export interface MemberScoreMarkerProps {
  member: { slug: string; name: string }
  rating?: Rating
  open: boolean
  onToggle: () => void
}

export function MemberScoreMarker({
  member: { slug, name },
  rating,
  open,
  onToggle,
}: MemberScoreMarkerProps) {
  const label = `${name} score ${rating?.overall ?? 'unavailable'}`
  if (!rating)
    return (
      <span className="members-marker" role="img" title={label} aria-label={label}>
        {nameInitials(name)}
      </span>
    )
  return (
    <button
      type="button"
      className="members-marker"
      style={scored(rating.overall)}
      title={`${label} · ${rating.label}`}
      aria-label={label}
      aria-pressed={open}
      data-member-score-marker={slug}
      data-member-performance-open={slug}
      onClick={onToggle}
    >
      {rating.overall}
    </button>
  )
}

export function MemberPerformancePanel({
  rating,
  loopStatus,
}: {
  rating: Rating
  loopStatus?: ProjectMemberLoopStatus | null
}) {
  const { wakeDecision, wakeReason, wakeNextCommand, wakeReceiptPath } = loopStatus ?? {}
  const wake = [wakeDecision, wakeReason].filter(Boolean).join(' · ')
  return (
    <section className="members-performance" aria-label="Performance">
      <header>
        <div
          className="members-performance-ring"
          style={scored(rating.overall)}
          role="img"
          aria-label={`Member overall ${rating.overall}`}
        >
          <strong>{rating.overall}</strong>
          Overall
        </div>
        <div>
          <strong>{rating.label}</strong>
          <p>{rating.trendLine}</p>
        </div>
      </header>
      <ul>
        {rating.attributes.map(({ id, label, score, line }) => (
          <li key={id} style={scored(score)}>
            <strong>
              {label} <span>{score}</span>
            </strong>
            <p>{line}</p>
          </li>
        ))}
      </ul>
      <p className="members-performance-next">{rating.nextImprovement}</p>
      {wake && (
        <div className="members-performance-wake" data-member-wake-picker="">
          <strong>Latest wake</strong>
          <span title={wake}>{wake}</span>
          {wakeNextCommand && <code title={wakeNextCommand}>{wakeNextCommand}</code>}
          {wakeReceiptPath && <code title={wakeReceiptPath}>{runReceiptLabel(wakeReceiptPath)}</code>}
        </div>
      )}
    </section>
  )
}

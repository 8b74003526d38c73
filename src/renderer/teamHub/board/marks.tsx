/** The small marks that all parts of the hub share. */
import type { ComponentProps, ReactNode } from 'react'
import type { TeamHubSimState } from '../../../lib/teamHub/model'
import { useElapsedLabel } from '../../chat/model'
import './marks.css'
import './sections.css'
import { meaningOf, type PrimaryState, type Tone, toneOf } from './rowWords'

export const Dot = ({ tone, pulses }: { tone: Tone; pulses?: boolean }) => (
  <span className="team-hub-dot" data-tone={tone} data-pulses={pulses || undefined} aria-hidden="true" />
)

export const ToneChip = ({ label, tone }: { label: ReactNode; tone: 'warm' | 'live' | 'quiet' }) => (
  <span className="team-hub-badge" data-tone={{ warm: 'warning', live: 'success', quiet: 'muted' }[tone]}>
    {label}
  </span>
)

/** " · 3m 5s" and counting. Only this is drawn again each second, and without a start there is no clock. */
export function Elapsed({ since, marker }: { since: unknown; marker?: string }) {
  const label = useElapsedLabel(since)
  return label ? (
    <span className="team-hub-elapsed" {...(marker && { [marker]: label })}>{` · ${label}`}</span>
  ) : null
}

export const StateBadge = ({
  state,
  since,
}: {
  state: TeamHubSimState | PrimaryState
  since?: number | null
}) => (
  <span className="team-hub-badge" data-tone={toneOf(state)} title={meaningOf(state)}>
    {state}
    {state === 'Working' && <Elapsed since={since} marker="data-team-hub-badge-elapsed" />}
  </span>
)

interface SectionProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: string
  /** At the right of the title. */
  note?: ReactNode
}

export const Section = ({ title, note, children, ...rest }: SectionProps) => (
  <section className="team-hub-section" aria-label={title} {...rest}>
    <header>
      <h3>{title}</h3>
      <small>{note}</small>
    </header>
    {children}
  </section>
)

/** Closed at first. Unlike in a `Disclosure`, `children` are always in the page, so the browser's search finds them. */
export const Fold = ({
  title,
  note,
  children,
  ...rest
}: Omit<ComponentProps<'details'>, 'title'> & Pick<SectionProps, 'title' | 'note'>) => (
  <details className="team-hub-fold" {...rest}>
    <summary>
      <span>{title}</span> <small>{note}</small>
    </summary>
    <div>{children}</div>
  </details>
)

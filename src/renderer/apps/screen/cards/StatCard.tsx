import type { AppBlockOf } from '../../../../types'

/** A longer value is text rather than a figure. */
const LONGEST_FIGURE = 16

export const StatCard = ({ label, value, accent }: AppBlockOf<'stat'>) => (
  <div className="apps-card apps-stat" data-stat-card="">
    <div className="apps-caption" data-stat-label="">
      {label}
    </div>
    <div
      data-stat-value=""
      data-wordy={value.length > LONGEST_FIGURE || undefined}
      style={accent ? { color: accent } : undefined}
    >
      {value}
    </div>
  </div>
)

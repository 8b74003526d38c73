import type { AppBlockOf } from '../../../../types'

export const StatCard = ({ label, value, accent }: AppBlockOf<'stat'>) => (
  <div className="apps-card apps-stat" data-stat-card="">
    <div className="apps-caption" data-stat-label="">
      {label}
    </div>
    <div data-stat-value="" style={accent ? { color: accent } : undefined}>
      {value}
    </div>
  </div>
)

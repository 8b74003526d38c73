import { KINDS } from '../../../lib/apps/divuved/lengths'
import { formatHealth, formatTotals } from '../../../lib/apps/divuved/wording'
import { sum } from '../../../lib/base/statistics'
import type { Divuved99Day, Divuved99Totals } from '../../../types'

const MOST_BEADS = 12
/** Keeps one short session from filling the chart. */
const LEAST_SCALE_MINUTES = 60

export function Today({ totals }: { totals?: Divuved99Totals }) {
  const { focus = 0, meditate = 0, minutes = 0 } = totals ?? {}
  const beads = KINDS.flatMap(kind =>
    Array.from({ length: Math.min(totals?.[kind] ?? 0, MOST_BEADS) }, (_, index) => ({
      kind,
      key: kind + index,
    })),
  )
  return (
    <div className="apps-99-today" data-divuved-today="" aria-busy={!totals}>
      <p>
        <b>{minutes}</b> min today
      </p>
      <span aria-hidden="true">
        {beads.map(({ kind, key }) => (
          <i key={key} data-kind={kind} />
        ))}
      </span>
      <p>
        {focus} focus · {meditate} meditate
      </p>
    </div>
  )
}

export function Week({ days }: { days: Divuved99Day[] }) {
  const minutes = days.map(day => day.minutes)
  const scale = Math.max(LEAST_SCALE_MINUTES, ...minutes)
  return (
    <div className="apps-99-week" data-divuved-week="">
      <h2>
        Last seven days <span>{sum(minutes)} min</span>
      </h2>
      <ol>
        {days.map(day => {
          const weekday = new Date(`${day.date}T12:00`).toLocaleDateString(undefined, { weekday: 'short' })
          const facts = [`${weekday}: ${formatTotals(day)}`, formatHealth(day.health)]
            .filter(Boolean)
            .join(' · ')
          return (
            <li key={day.date} title={facts} aria-current={day === days.at(-1) ? 'date' : undefined}>
              <small>{day.minutes || ''}</small>
              <i style={{ height: 2 + (54 * day.minutes) / scale }} />
              <span>{weekday}</span>
            </li>
          )
        })}
      </ol>
    </div>
  )
}

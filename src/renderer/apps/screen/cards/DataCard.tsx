/** Read-only blocks. They have no state or handlers, so they can also be rendered as static HTML. */
import type { ReactNode } from 'react'
import type { AppBlock, AppMeasure } from '../../../../types'
import { Chart } from './Chart'
import { Graph } from './Graph'
import { StatCard } from './StatCard'
import './cards.css'

export function DataCard({ block }: { block: AppBlock }) {
  switch (block.type) {
    case 'stat':
      return <StatCard {...block} />
    case 'progress':
      return <Progress {...block} />
    case 'gauge':
      return <Gauge {...block} />
    case 'chart':
      return (
        <Figure {...block}>
          <Chart {...block} />
        </Figure>
      )
    case 'graph':
      return (
        <Figure {...block}>
          <Graph {...block} />
        </Figure>
      )
    case 'image':
      return (
        <figure className="apps-image">
          {/* `lazy` keeps React from adding a preload link to the static HTML. */}
          <img src={block.src} alt={block.alt} loading="lazy" />
          {block.caption && <figcaption className="apps-caption">{block.caption}</figcaption>}
        </figure>
      )
    default:
      return null
  }
}

const Figure = ({ title, caption, children }: { title?: string; caption?: string; children: ReactNode }) => (
  <div className="apps-card">
    {title && <div className="apps-card-title">{title}</div>}
    {children}
    {caption && <div className="apps-caption">{caption}</div>}
  </div>
)

const fractionOf = ({ value, max }: AppMeasure) => Math.min(1, Math.max(0, value / max))

function Progress(measure: AppMeasure) {
  const { label, value, max, accent, caption } = measure
  const share = `${Math.round(fractionOf(measure) * 100)}%`
  return (
    <div className="apps-card apps-progress" data-progress-card="">
      <div className="apps-card-header">
        <span className="apps-card-title">{label}</span>
        <span className="apps-caption">{max === 100 ? share : `${value} / ${max}`}</span>
      </div>
      <div data-progress-track="">
        <div
          data-progress-fill=""
          style={{ width: share, backgroundColor: accent ?? 'var(--accent, #f0a13a)' }}
        />
      </div>
      {caption && <div className="apps-caption">{caption}</div>}
    </div>
  )
}

const RING = { cx: 60, cy: 60, r: 46, fill: 'none', strokeWidth: 11 }
const CIRCUMFERENCE = 2 * Math.PI * RING.r

function Gauge(measure: AppMeasure) {
  const { label, value, max, accent, caption } = measure
  const fraction = fractionOf(measure)
  const color = accent ?? (fraction >= 0.8 ? '#34d399' : fraction >= 0.5 ? '#f0a13a' : '#fb7185')
  return (
    <div className="apps-card apps-gauge">
      <svg viewBox="0 0 120 120" width={96} height={96} role="img" aria-label={`${Math.round(value)}`}>
        <circle {...RING} stroke="currentColor" opacity={0.1} />
        {fraction > 0 && (
          <circle
            {...RING}
            stroke={color}
            strokeLinecap="round"
            strokeDasharray={`${fraction * CIRCUMFERENCE} ${CIRCUMFERENCE}`}
            transform="rotate(-90 60 60)"
          />
        )}
        <text
          x={60}
          y={60}
          dy="0.35em"
          textAnchor="middle"
          fontSize={Math.abs(value) < 1000 ? 28 : 18}
          fontWeight={600}
          fill="currentColor"
        >
          {Math.round(value)}
        </text>
      </svg>
      <div>
        <div className="apps-card-title">{label}</div>
        <div className="apps-caption">out of {max}</div>
        {caption && <div className="apps-caption">{caption}</div>}
      </div>
    </div>
  )
}

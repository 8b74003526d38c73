import { ellipsize } from '../../../../lib/base/text/plainText'
import type { AppChart } from '../../../../types'
import { axisPlaces, axisTicks, shortNumber, withUnit } from './chartScale'
import { Dot } from './Dot'
import { paletteColor } from './palette'

const TOP = 18
const BOTTOM = 178
const HEIGHT = 202
const MOST_LABELS = 8
/** With at most this many marks, each shows its number or dot. */
const FEW_MARKS = 12

const percent = (fraction: number) => `${(fraction * 100).toFixed(2)}%`

export const Chart = (chart: AppChart) =>
  chart.kind === 'donut' ? <Donut {...chart} /> : <Plot {...chart} />

/** Uses percent horizontally and pixels vertically, so that it fits any width without scaling its text. */
function Plot({ kind, title, unit, series }: AppChart) {
  const ticks = axisTicks(series)
  const { labels, placesOf } = axisPlaces(series)
  const y = (value: number) => BOTTOM - ((value - ticks[0]!) / (ticks.at(-1)! - ticks[0]!)) * (BOTTOM - TOP)
  const x = (index: number) => (index + 0.5) / labels.length
  const labelEvery = Math.ceil(labels.length / MOST_LABELS)
  const barWidth = Math.min(0.09, 0.7 / labels.length / series.length)
  const colorOf = (at: number) => series[at]!.color ?? paletteColor(at)
  const tickText = (tick: number) => withUnit(shortNumber(tick), unit)
  const gutter = 12 + 6.5 * Math.max(...ticks.map(tick => tickText(tick).length))

  const marks = series.map(({ name, points }, at) => {
    const color = colorOf(at)
    const spots = points
      .map(({ label, value }, index) => ({
        value,
        x: x(placesOf[at]![index]!),
        y: y(value),
        tip: `${[name, label].filter(Boolean).join(', ')}: ${withUnit(value.toLocaleString(), unit)}`,
      }))
      .sort((one, other) => one.x - other.x)

    if (kind === 'bar')
      return spots.map(spot => {
        const left = spot.x + (at - series.length / 2) * barWidth
        const top = Math.min(spot.y, y(0))
        return (
          <g key={`${at} ${spot.x}`}>
            <rect
              x={percent(left + barWidth * 0.05)}
              width={percent(barWidth * 0.9)}
              y={top}
              height={Math.max(1, Math.abs(spot.y - y(0)))}
              rx={3}
              fill={color}
            >
              <title>{spot.tip}</title>
            </rect>
            {labels.length * series.length <= FEW_MARKS && (
              <text x={percent(left + barWidth / 2)} y={top - 6} textAnchor="middle" fill="currentColor">
                {shortNumber(spot.value)}
              </text>
            )}
          </g>
        )
      })

    const line = spots.map(spot => `${spot.x * 100},${spot.y}`).join(' ')
    return (
      <g key={at}>
        <svg
          viewBox={`0 0 100 ${HEIGHT}`}
          width="100%"
          height={HEIGHT}
          preserveAspectRatio="none"
          aria-hidden="true"
        >
          {kind === 'area' && (
            <polygon
              points={`${spots[0]!.x * 100},${y(0)} ${line} ${spots.at(-1)!.x * 100},${y(0)}`}
              fill={color}
              opacity={0.16}
            />
          )}
          <polyline
            points={line}
            fill="none"
            stroke={color}
            strokeWidth={2}
            strokeLinejoin="round"
            style={{ vectorEffect: 'non-scaling-stroke' }}
          />
        </svg>
        {spots.map(spot => (
          <circle
            key={spot.x}
            cx={percent(spot.x)}
            cy={spot.y}
            r={3.5}
            fill={spots.length <= FEW_MARKS ? color : 'transparent'}
          >
            <title>{spot.tip}</title>
          </circle>
        ))}
      </g>
    )
  })

  return (
    <>
      <div style={{ paddingLeft: gutter }}>
        <svg
          className="apps-plot"
          width="100%"
          height={HEIGHT}
          fontSize={11}
          style={{ overflow: 'visible' }}
          role="img"
          aria-label={title ?? 'Chart'}
        >
          {ticks.map(tick => (
            <g key={tick}>
              <line
                x2="100%"
                y1={y(tick)}
                y2={y(tick)}
                stroke="currentColor"
                opacity={tick === 0 ? 0.4 : 0.14}
              />
              <text x={-8} y={y(tick)} dy="0.35em" textAnchor="end" fill="currentColor">
                {tickText(tick)}
              </text>
            </g>
          ))}
          {labels.map(
            (label, index) =>
              index % labelEvery === 0 && (
                <text
                  key={index}
                  x={percent(x(index))}
                  y={HEIGHT - 4}
                  textAnchor="middle"
                  fill="currentColor"
                >
                  {ellipsize(label, labels.length > 4 ? 10 : 18)}
                </text>
              ),
          )}
          {marks}
        </svg>
      </div>
      {series.length > 1 && (
        <div className="apps-legend">
          {series.map(({ name }, at) => (
            <span key={at}>
              <Dot color={colorOf(at)} />
              {name ?? `Series ${at + 1}`}
            </span>
          ))}
        </div>
      )}
    </>
  )
}

const RADIUS = 48
const AROUND = 2 * Math.PI * RADIUS

function Donut({ title, unit, series }: AppChart) {
  const { points, color } = series[0]!
  let total = 0
  const slices = points.map((point, at) => {
    const [before, size] = [total, Math.max(0, point.value)]
    total += size
    return { ...point, before, size, color: (at === 0 && color) || paletteColor(at) }
  })
  const share = (amount: number) => (total > 0 ? amount / total : 0)
  const ring = { cx: 60, cy: 60, r: RADIUS, fill: 'none', strokeWidth: 16 }
  const gap = slices.length > 1 ? 1.5 : 0
  return (
    <div className="apps-donut">
      <svg viewBox="0 0 120 120" width={148} height={148} role="img" aria-label={title ?? 'Chart'}>
        {total === 0 && <circle {...ring} stroke="currentColor" opacity={0.1} />}
        {slices.map((slice, at) => (
          <circle
            key={at}
            {...ring}
            stroke={slice.color}
            strokeDasharray={`${Math.max(0, share(slice.size) * AROUND - gap)} ${AROUND}`}
            transform={`rotate(${share(slice.before) * 360 - 90} 60 60)`}
          />
        ))}
        <text
          x={60}
          y={60}
          dy="0.35em"
          textAnchor="middle"
          fontSize={16}
          fontWeight={600}
          fill="currentColor"
        >
          {withUnit(shortNumber(total), unit && unit.length <= 2 ? unit : '')}
        </text>
      </svg>
      <div className="apps-donut-legend">
        {slices.map((slice, at) => (
          <div key={at}>
            <Dot color={slice.color} />
            <span>{slice.label}</span> <b>{withUnit(slice.value.toLocaleString(), unit)}</b>{' '}
            <span className="apps-caption">{Math.round(share(slice.size) * 100)}%</span>
          </div>
        ))}
      </div>
    </div>
  )
}

import { useMemo } from 'react'
import type { AppGraph } from '../../../../types'
import { layoutGraph } from './layoutGraph'
import { paletteColor } from './palette'

export function Graph({ title, nodes, edges }: AppGraph) {
  const layout = useMemo(() => layoutGraph({ nodes, edges }), [nodes, edges])
  return (
    <svg viewBox={layout.viewBox} width="100%" height={260} role="img" aria-label={title ?? 'Network graph'}>
      {layout.edges.map(({ from, to, weight, dashes, color }, at) => (
        <line
          key={at}
          x1={from.x}
          y1={from.y}
          x2={to.x}
          y2={to.y}
          stroke={color ?? 'currentColor'}
          opacity={color ? 1 : 0.25}
          strokeWidth={Math.min(5, Math.max(1, 0.8 + Math.sqrt(weight) * 0.9))}
          strokeDasharray={dashes ? '5 5' : undefined}
          strokeLinecap="round"
          style={{ vectorEffect: 'non-scaling-stroke' }}
        />
      ))}
      {layout.nodes.map(({ id, x, y, radius, color, label }) => (
        <g key={id} className="apps-graph-node">
          <circle cx={x} cy={y} r={radius} fill={color ?? paletteColor(0)} />
          <text x={x} y={y + radius + 13} textAnchor="middle" fontSize={10} fill="currentColor">
            {label}
          </text>
        </g>
      ))}
    </svg>
  )
}

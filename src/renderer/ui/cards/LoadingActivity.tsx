import { useEffect, useState } from 'react'
import { CardFrame, type FrameProps } from './CardFrame'
import './loadingActivity.css'

export interface LoadingActivityProps extends FrameProps {
  label?: string
  activityVariant?: 'drive' | 'dots'
}

const pixels = [0, 1, 2, 3, 4, 5, 6, 7, 8]

export function LoadingActivity({
  label = 'Working',
  activityVariant = 'drive',
  ...frame
}: LoadingActivityProps) {
  const [startedAt] = useState(() => performance.now())
  const [now, setNow] = useState(startedAt)
  useEffect(() => {
    const clock = setInterval(() => setNow(performance.now()), 100)
    return () => clearInterval(clock)
  }, [])
  return (
    <CardFrame {...frame}>
      <div className="ui-kit-row">
        <span className="ui-kit-pixels" data-variant={activityVariant} aria-hidden="true">
          {pixels.map(pixel => (
            <i
              key={pixel}
              style={{ animationDelay: `${(pixel % 3) * 120 + Math.floor(pixel / 3) * 90}ms` }}
            />
          ))}
        </span>
        <span className="ui-kit-grow" role="status">
          {label}
        </span>
        <span className="ui-kit-quiet ui-kit-clock" aria-hidden="true">
          {((now - startedAt) / 1000).toFixed(1)}s
        </span>
      </div>
    </CardFrame>
  )
}

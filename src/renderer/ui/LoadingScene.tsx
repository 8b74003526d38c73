import { useEffect, useState } from 'react'
import { elapsedLabel, type Scene, sceneAt, showsSoon } from './loadingTimes'
import './loadingScene.css'

export interface LoadingSceneProps {
  title: string
  /** Otherwise the time that has passed chooses the picture. */
  stage?: Scene
  /** When the wait began; otherwise it begins with the card. */
  startedAt?: number
  /** Short waits need no card. */
  delayMs?: number
  compact?: boolean
  /** In the middle of a whole area. */
  full?: boolean
  /** An attribute by which others find the title. */
  titleDataAttr?: string
  className?: string
}

/** Something slow is starting, such as a computer in the cloud. */
export function LoadingScene({ delayMs = 0, ...scene }: LoadingSceneProps) {
  const [isDue, setIsDue] = useState(delayMs <= 0)
  useEffect(() => {
    if (delayMs <= 0) return setIsDue(true)
    const due = setTimeout(() => setIsDue(true), delayMs)
    return () => clearTimeout(due)
  }, [delayMs])
  return isDue ? <SceneCard {...scene} /> : null
}

function SceneCard({
  title,
  stage,
  startedAt,
  compact = false,
  full = false,
  titleDataAttr,
  className = '',
}: Omit<LoadingSceneProps, 'delayMs'>) {
  const [shownAt] = useState(Date.now)
  const [now, setNow] = useState(shownAt)
  useEffect(() => {
    const clock = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(clock)
  }, [])

  const elapsed = Math.max(0, now - (startedAt ?? shownAt))
  const scene = stage ?? sceneAt(elapsed)
  const label = elapsedLabel(elapsed)
  const card = (
    <div
      className={`ui-loading-scene ${className}`}
      role="status"
      aria-busy="true"
      data-loading-scene="true"
      data-scene={scene}
      data-compact={compact || undefined}
    >
      <Picture scene="studio" />
      {(scene === 'relay' || showsSoon(elapsed)) && <Picture scene="relay" />}
      <div className="ui-loading-caption">
        <span {...(titleDataAttr && { [titleDataAttr]: 'true' })}>{title}</span>
        {label && <span aria-hidden="true">{label}</span>}
      </div>
    </div>
  )
  return full ? <div className="ui-loading-area">{card}</div> : card
}

const Picture = ({ scene }: { scene: Scene }) => (
  <img src={`./computer-startup/${scene}.webp`} alt="" decoding="async" data-picture={scene} />
)

import type { CSSProperties } from 'react'
import './lavaOrb.css'

export interface LavaOrbGraphicProps {
  className?: string
  /** Adds a fourth blob, in a wrapper of this class, which the parent moves after the pointer. */
  pointerClassName?: string
  style?: CSSProperties
}

/** The picture of the orb. Fills its parent, unless `style` places it otherwise. */
export const LavaOrbGraphic = ({ className = '', pointerClassName, style }: LavaOrbGraphicProps) => (
  <span className={`orb-lava ${className}`} style={style} aria-hidden>
    {['a', 'b', 'c'].map(blob => (
      <span key={blob} className="orb-blob-swing" data-blob={blob}>
        <span className="orb-blob-rise">
          <span className="orb-blob" />
        </span>
      </span>
    ))}
    {pointerClassName && (
      <span className={`orb-pointer-carrier ${pointerClassName}`}>
        <span className="orb-pointer-blob" />
      </span>
    )}
  </span>
)

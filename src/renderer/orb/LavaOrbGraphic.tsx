import type { CSSProperties } from 'react'
import './lavaOrb.css'

/** The picture of the orb. It fills its holder, unless `style` places it otherwise. */
export const LavaOrbGraphic = ({ className = '', style }: { className?: string; style?: CSSProperties }) => (
  <span className={`orb-lava ${className}`} style={style} aria-hidden>
    {['a', 'b', 'c'].map(blob => (
      <span key={blob} className="orb-blob-swing" data-blob={blob}>
        <span className="orb-blob-rise">
          <span className="orb-blob" />
        </span>
      </span>
    ))}
  </span>
)

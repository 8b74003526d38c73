import { Navigation2 } from 'lucide-react'
import { type RefObject, useEffect, useState } from 'react'
import type { Landmark } from '../../../lib/world/scene/wilderness'
import type { Visit } from '../model/visit'
import { runScene } from './runScene'

const BANNER_MS = 4000

const LANDMARK_NAMES: Record<Landmark['kind'], string> = {
  campfire: 'a campfire',
  pier: 'a quiet pier',
  well: 'an old well',
  signpost: 'a signpost',
  stones: 'a ring of stones',
  flowers: 'a patch of flowers',
  lookout: 'a lookout',
  ruins: 'some ruins',
}

export function Scene({ visit, canvas }: { visit: Visit; canvas: RefObject<HTMLCanvasElement | null> }) {
  const [hasMoved, setMoved] = useState(false)
  const [discovery, setDiscovery] = useState<Landmark>()
  const [degreesHome, setDegreesHome] = useState<number>()

  useEffect(() => {
    canvas.current!.focus()
    return runScene(canvas.current!, visit, {
      onMoved: () => setMoved(true),
      onDiscovery: setDiscovery,
      onBearingHome: angle =>
        setDegreesHome(angle === undefined ? angle : 5 * Math.round((angle * 36) / Math.PI)),
    })
  }, [visit, canvas])

  useEffect(() => {
    const timer = discovery && setTimeout(() => setDiscovery(undefined), BANNER_MS)
    return () => clearTimeout(timer)
  }, [discovery])

  return (
    <>
      <canvas
        ref={canvas}
        className="world-canvas"
        tabIndex={0}
        data-stays-in-sight=""
        aria-label="The village. Walk with the arrow keys, and press E to meet a teammate."
      />
      {discovery && (
        <p className="world-card world-discovery" role="status">
          You found {LANDMARK_NAMES[discovery.kind]}.
        </p>
      )}
      {degreesHome !== undefined && (
        <p className="world-card world-compass">
          <Navigation2 style={{ rotate: `${degreesHome + 90}deg` }} /> Village
        </p>
      )}
      {!hasMoved && (
        <p className="world-card world-instructions">
          Click or use the arrow keys to walk · E to meet · M for the map
        </p>
      )}
    </>
  )
}

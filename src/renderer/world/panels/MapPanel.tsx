import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { refuse } from '../../../lib/base/answers'
import { pluralize } from '../../../lib/base/text/pluralize'
import { hashOf } from '../../../lib/world/scene/random'
import { layoutVillageRings, MAP, type VillageSlot } from '../../../lib/world/view/villageRings'
import type { Outcome, WorldVillage } from '../../../types'
import { THEME_APPLIED } from '../../look/theme'
import { paintMap } from '../scene/art/mapPicture'
import { Note, type OfVisit } from './parts'

export function MapPanel({ visit: { around }, onTravel }: OfVisit & { onTravel?(projectId: string): void }) {
  const { bridge, projectId } = around
  const { explored, discoveries, met, conversations } = useStore(around.state, state => state.progress)
  const world = useAnswer(bridge.worldVillages, 'Your world is unavailable')
  const town = useAnswer(bridge.worldTown, 'The town could not be reached.')
  return (
    <>
      {world?.ok ? (
        <Villages villages={world.villages} projectId={projectId} onTravel={onTravel} />
      ) : (
        <Note>{world?.error ?? 'Unfolding the map…'}</Note>
      )}
      <p className="world-note">
        {pluralize(met.length, 'teammate')} met · {pluralize(conversations, 'conversation')} ·{' '}
        {pluralize(explored.length, 'area')} explored · {pluralize(discoveries.length, 'landmark')} found
      </p>
      <h3>The town</h3>
      {!town?.ok && <Note>{town?.error ?? 'Looking for the town…'}</Note>}
      {town?.ok && town.shops.length === 0 && <Note>No shop has opened yet.</Note>}
      {town?.ok && (
        <ul className="world-shops">
          {town.shops.map(({ slug, name, about, team, mine }) => (
            <li key={slug} className="world-file">
              <h3>{name}</h3>
              {about && <p>{about}</p>}
              <p className="world-note">
                {mine && 'Yours · '}
                {pluralize(team, 'teammate')}
              </p>
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

function Villages({
  villages,
  projectId,
  onTravel,
}: {
  villages: WorldVillage[]
  projectId: string
  onTravel?(id: string): void
}) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const places = layoutVillageRings(villages, projectId).map(({ village, x, y }) => ({
      x,
      y,
      roof: hashOf(village.id),
    }))
    function paint(): void {
      const picture = paintMap(places, document.documentElement.classList.contains('dark'))
      canvas.current!.getContext('2d')!.drawImage(picture, 0, 0)
    }
    paint()
    window.addEventListener(THEME_APPLIED, paint)
    return () => window.removeEventListener(THEME_APPLIED, paint)
  }, [villages, projectId])
  return (
    <div className="world-map" data-crowded={villages.length > 9 || undefined}>
      <canvas ref={canvas} width={MAP.width / 2} height={MAP.height / 2} />
      {layoutVillageRings(villages, projectId).map(slot => (
        <button
          key={slot.village.id}
          type="button"
          style={{ left: `${(100 * slot.x) / MAP.width}%`, top: `${(100 * slot.y) / MAP.height}%` }}
          title={`${slot.village.name}: ${describe(slot)}`}
          aria-current={slot.here || undefined}
          aria-disabled={slot.here || !slot.village.reachable}
          onClick={() => slot.village.reachable && onTravel?.(slot.village.id)}
        >
          <span>
            <b>{slot.village.name}</b>
            <small>{describe(slot)}</small>
          </span>
        </button>
      ))}
    </div>
  )
}

function describe({ village: { members, working, reachable }, here }: VillageSlot): string {
  if (!reachable) return 'Folder not found'
  return [
    here ? 'You are here' : pluralize(members, 'teammate'),
    working.length > 0 && `${working.length} working`,
  ]
    .filter(Boolean)
    .join(' · ')
}

function useAnswer<Found extends object>(ask: () => Promise<Outcome<Found>>, failure: string) {
  const [answer, setAnswer] = useState<Outcome<Found>>()
  useEffect(() => {
    let isWanted = true
    void ask()
      .catch(() => refuse(failure))
      .then(found => isWanted && setAnswer(found))
    return () => {
      isWanted = false
    }
  }, [ask, failure])
  return answer
}

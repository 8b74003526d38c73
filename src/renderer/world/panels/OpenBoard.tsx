import { type KeyboardEvent, useRef } from 'react'
import { useStore } from 'zustand'
import { HIDE_KEY } from '../../frame/useSurfaceHide'
import { Dialog } from '../../ui'
import { membersOf } from '../model/team'
import { FeaturePanel } from './FeaturePanel'
import { HallPanel } from './HallPanel'
import { MapPanel } from './MapPanel'
import { Facts, type OfVisit } from './parts'
import { WorkPanel } from './WorkPanel'

const TITLES = {
  map: 'Your world',
  work: 'Work board',
  features: 'Feature places',
  hall: 'Campaign hall',
  help: 'Finding your way',
}

const HELP = {
  Walk: 'Click on a street, or use the arrow keys or W, A, S and D. Hold Shift to run.',
  Meet: 'Click a teammate, or press E or Enter near one. Whoever works stands at a bench on the square.',
  Work: 'The board lists the tasks, the signs beside it those that are claimed. Each bed in the garden is a feature.',
  Travel: 'Press M for the map of all your projects.',
  Look: `Press ${HIDE_KEY} to put the panels away, and again to bring them back.`,
  Explore: 'Four roads lead out of the village. The compass points back.',
}

/** The open board, which lies over the village. */
export function OpenBoard({ visit, onTravel }: OfVisit & { onTravel?(projectId: string): void }) {
  const { show, state } = visit.around
  const board = useStore(state, ({ board }) => board)
  const team = useStore(visit.team.state)
  // Focused on opening, as some boards have no control at first: the close button would get the focus, and its tooltip
  // the first Escape.
  const content = useRef<HTMLDivElement>(null)
  if (!board) return null
  const campaign = board.kind === 'hall' ? team.campaigns.find(({ id }) => id === board.id) : undefined
  const closeMapByKey = ({ key, metaKey, ctrlKey, altKey, repeat }: KeyboardEvent) =>
    board.kind === 'map' && key.toLowerCase() === 'm' && !(metaKey || ctrlKey || altKey || repeat) && show()
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of the dialog, which React passes up
    <div onKeyDown={closeMapByKey}>
      <Dialog
        open
        firstFocus={content}
        onOpenChange={() => show()}
        title={campaign?.title ?? TITLES[board.kind]}
        size={board.kind === 'map' || board.kind === 'features' ? 'large' : 'medium'}
      >
        <div ref={content} className="world-board" tabIndex={-1}>
          {board.kind === 'map' && <MapPanel visit={visit} onTravel={onTravel} />}
          {board.kind === 'work' && <WorkPanel visit={visit} />}
          {board.kind === 'features' && <FeaturePanel visit={visit} />}
          {board.kind === 'help' && <Facts facts={HELP} />}
          {campaign && <HallPanel campaign={campaign} members={membersOf(team)} />}
        </div>
      </Dialog>
    </div>
  )
}

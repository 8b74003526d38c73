/** The bottom of the dialogue: a row of small links, and above it the panel that one of them has opened. */
import { useState } from 'react'
import { useStore } from 'zustand'
import type { Project } from '../../../types'
import { useWorkbench } from '../../frame'
import { LoopLane } from './LoopLane'
import type { StageState } from './model/stage'
import { OrchestratorPicker } from './OrchestratorPicker'
import { SetupOffer, useDovuvuruSetup } from './SetupOffer'

type Drawer = 'loop' | 'log' | 'projects' | 'set up'

export function StageDrawer({
  project,
  memory,
}: {
  project: Project | undefined
  memory: StageState['memory']
}) {
  const setup = useDovuvuruSetup()
  const [open, setOpen] = useState<Drawer | undefined>(project ? 'loop' : 'set up')
  const localPath = project?.kind === 'cloud' ? undefined : project?.path
  const drawers = {
    loop: localPath && <LoopLane projectPath={localPath} />,
    log: memory.length > 0 && <ChatLog memory={memory} />,
    projects: project && <ProjectList shownId={project.id} />,
    'set up': setup.isOffered && <SetupOffer setup={setup} onClose={() => setOpen(undefined)} />,
  }
  const offered = (Object.keys(drawers) as Drawer[]).filter(name => drawers[name])
  return (
    <>
      {open && drawers[open]}
      <footer className="orb-stage-utilities">
        <OrchestratorPicker />
        {offered.map(name => (
          <button
            key={name}
            type="button"
            aria-expanded={name === open}
            onClick={() => setOpen(name === open ? undefined : name)}
          >
            {name}
          </button>
        ))}
      </footer>
    </>
  )
}

/** Newest first. */
const ChatLog = ({ memory }: Pick<StageState, 'memory'>) => (
  <dl className="orb-stage-log" aria-label="Earlier in this conversation">
    {memory.toReversed().map(({ id, q, a }) => (
      <div key={id}>
        <dt>{q}</dt>
        <dd>{a || 'Done.'}</dd>
      </div>
    ))}
  </dl>
)

function ProjectList({ shownId }: { shownId: string }) {
  const { navigation, projects } = useWorkbench()
  const list = useStore(projects.state, state => state.list)
  return (
    <nav className="orb-stage-projects" aria-label="Home stages">
      {list?.map(({ id, name, kind = 'local' }) => (
        <button
          key={id}
          type="button"
          aria-current={id === shownId || undefined}
          onClick={() => navigation.go({ mainView: 'dovuvuru', projectId: id })}
        >
          {name}
          <small>{kind}</small>
        </button>
      ))}
    </nav>
  )
}

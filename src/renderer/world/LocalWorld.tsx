import { CircleHelp, ClipboardList, History, Map as MapIcon, Sprout, Users, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useWorkbench } from '../frame'
import { HIDE_KEY, useSurfaceHide } from '../frame/useSurfaceHide'
import type { DockedWorldProps } from '../teamHub/world/DockedTeamChatWorld'
import { Button, IconButton, KeyCap, usePoll, useStableCallback } from '../ui'
import { membersOf, nameOf } from './model/team'
import { createVisit } from './model/visit'
import { OpenBoard } from './panels/OpenBoard'
import { ReplayBoard } from './panels/ReplayBoard'
import { TalkDialogue } from './panels/TalkDialogue'
import { TeamPanel } from './panels/TeamPanel'
import { Scene } from './scene/Scene'
import './world.css'

const LIVE_EVERY_MS = 5000

/** One project as a village. Mounted anew for another project or person. */
export function LocalWorld(props: DockedWorldProps) {
  const { projectId, projectName, draftCache, activityReports, onClose, onTravel } = props
  const { bridge } = useWorkbench()
  const onOpenChat = useStableCallback(props.onOpenChat)
  const [visit] = useState(() =>
    createVisit({
      bridge,
      projectId,
      draftCache,
      onOpenChat,
      isVisible: () => document.visibilityState === 'visible',
    }),
  )
  const { around, features, replay, talk, team, work } = visit
  const [showsTeam, setShowsTeam] = useState(true)
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => visit.begin(), [visit])
  usePoll(visit.refresh, LIVE_EVERY_MS)
  const working = useStore(team.state, state => state.working)
  const panels = useSurfaceHide(projectId, [...working.keys()])
  const starters = panels.signal.map(slug => nameOf(membersOf(team.state.getState()), slug)).join(', ')

  const backToScene = (close: () => void) => () => {
    close()
    canvas.current?.focus()
  }

  return (
    <section className="world" aria-label={`${projectName} village`} data-bare={panels.hidden || undefined}>
      <Scene visit={visit} canvas={canvas} />
      <header className="world-header">
        <h1 className="world-card">{projectName}</h1>
        <div className="world-card">
          <IconButton
            label="Map"
            shortcut="M"
            icon={<MapIcon />}
            onClick={() => around.show({ kind: 'map' })}
          />
          <IconButton label="Work board" icon={<ClipboardList />} onClick={work.open} />
          <IconButton label="Feature places" icon={<Sprout />} onClick={() => features.open()} />
          <IconButton label="Replay" icon={<History />} onClick={replay.open} />
          <IconButton
            label="Team panel"
            icon={<Users />}
            pressed={showsTeam}
            onClick={() => setShowsTeam(!showsTeam)}
          />
          <IconButton label="Help" icon={<CircleHelp />} onClick={() => around.show({ kind: 'help' })} />
          <IconButton label="Close the world" icon={<X />} onClick={onClose} />
        </div>
      </header>
      <div className="world-feet">
        <ReplayBoard visit={visit} onClose={backToScene(replay.close)} />
        <TalkDialogue visit={visit} onClose={backToScene(talk.turnTo)} />
      </div>
      {showsTeam && (
        <TeamPanel
          visit={visit}
          present={activityReports.filter(({ present }) => present).map(({ slug }) => slug)}
        />
      )}
      {panels.hidden && (
        <div className="world-card world-unhide">
          <Button look="quiet" size="small" onClick={backToScene(panels.show)}>
            {starters ? `${starters} began to work` : 'Show panels'} <KeyCap>{HIDE_KEY}</KeyCap>
          </Button>
        </div>
      )}
      <OpenBoard visit={visit} onTravel={onTravel} />
    </section>
  )
}

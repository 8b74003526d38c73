/**
 * The screen of the whole team. At the left, who does what; at the right, the day so far, or the selected member.
 * Rarely needed things are folded away below the members.
 */

import { Users, X } from 'lucide-react'
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { waitingTasks } from '../../lib/teamHub/commander/supervisor/record'
import type { TeamHubSimRow } from '../../lib/teamHub/model'
import { waitsOnPerson } from '../../lib/teamHub/model/board/simState'
import { joinParts } from '../../lib/teamHub/model/shared/text'
import type { Project } from '../../types'
import { useActiveProject, usePlace, useWorkbench } from '../frame'
import { AddProjectButton } from '../projects/AddProjectButton'
import { Button, EmptyState, IconButton, useStableCallback } from '../ui'
import { Members } from './board/Members'
import { CommandBox } from './CommandBox'
import { useCommanderSupervisor } from './commander'
import { focusMember, useBoardControls } from './controls/useBoardControls'
import { HireDialog } from './hire/HireDialog'
import { MemberTraining } from './hire/MemberTraining'
import { useHiring } from './hire/useHiring'
import { Backstage } from './panels/Backstage'
import { Today } from './panels/Today'
import { TeamLoopLine } from './pulse/TeamLoopLine'
import { memberActorId } from './state/actorId'
import { teamPanelOf } from './state/teamPanel'
import './teamHub.css'
import { count } from '../../lib/base/lists'
import { pluralize } from '../../lib/base/text/pluralize'
import { type Hub, useHub } from './useHub'
import { MemberWorkbench } from './workbench/MemberWorkbench'

/** In pixels. Panels beside the hub take from its width, not from the window's. */
const TWO_COLUMNS = { window: 1280, hub: 920 }

export function TeamHubView() {
  const project = useActiveProject()
  if (project?.path) return <ProjectHub key={project.id} project={project} />
  return (
    <EmptyState icon={<Users />} title="A team needs a project folder" action={<AddProjectButton />}>
      Open a folder on this computer, and its teammates show here.
    </EmptyState>
  )
}

function ProjectHub({ project }: { project: Project }) {
  const workbench = useWorkbench()
  const { navigation } = workbench
  const hub = useHub(project)
  const controls = useBoardControls()
  const areTasksUnread = useStore(
    teamPanelOf(workbench).state,
    state => state.tasksFailedByProject[project.id],
  )
  const supervisor = useCommanderSupervisor(project)
  const tasks = useStore(
    teamPanelOf(workbench).state,
    state => state.taskProjectionByProject[project.id]?.tasks,
  )
  const hiring = useHiring(project)
  const root = useRef<HTMLDivElement>(null)
  const isWide = useIsWide(root)
  const [isTraining, setTraining] = useState(false)
  const [isDescribing, setDescribing] = useState(false)
  const slug = usePlace(place => place.memberSlug)
  const [hasChosen, setHasChosen] = useState(false)
  const selected = hub.rows.find(row => row.actorId === memberActorId(project.id, slug))

  const openRow = useStableCallback((row: Pick<TeamHubSimRow, 'actorId' | 'actorKind' | 'runIds'>) => {
    if (row.actorKind !== 'member') return void hub.openRuns(row.runIds)
    setTraining(false)
    setHasChosen(true)
    focusMember(workbench, row.actorId)
  })
  const openReview = useStableCallback((row: TeamHubSimRow) => hub.openRuns(row.runIds))
  const openMember = useStableCallback((actorId: string) =>
    openRow({ actorId, actorKind: 'member', runIds: [] }),
  )

  const training = isTraining && (
    <MemberTraining
      onCreate={hiring.onCreateTeammate}
      onDescribe={() => setDescribing(true)}
      onClose={() => setTraining(false)}
    />
  )
  const desk = selected && (
    <MemberWorkbench
      key={selected.actorId}
      hub={hub}
      row={selected}
      comesIntoView={hasChosen}
      onWake={() => controls.startMemberFromBoard(selected, false)}
      onClose={() => navigation.go({ memberSlug: '' }, { leavesTrace: false })}
    />
  )
  const beside = isWide && (training || desk)

  return (
    <div
      ref={root}
      className="team-hub"
      data-wide={isWide || undefined}
      data-team-hub-responsive-layout="true"
    >
      <div>
        <header className="team-hub-head">
          <div>
            <h1>Team</h1>
            <p>{headline(hub, waitingTasks(supervisor, tasks).length)}</p>
            {areTasksUnread && (
              <p role="alert" data-tone="danger">
                Could not read this project's tasks, so some work may be missing here. Trying again in a
                minute.
              </p>
            )}
          </div>
          <Button onClick={() => setTraining(true)}>+ Member</Button>
          <IconButton
            label="Leave Team"
            icon={<X />}
            onClick={() => navigation.go({ mainView: teamPanelOf(workbench).state.getState().backView })}
          />
          <TeamLoopLine projectPath={project.path} />
        </header>
        <CommandBox hub={hub} selected={selected} />
        {!isWide && training}
        <Members
          hub={hub}
          controls={controls}
          selectedActorId={selected?.actorId}
          selectedDetail={!isWide && desk}
          onOpenRow={openRow}
          onOpenMemberReview={openReview}
          onOpenMember={openMember}
          onHire={() => setDescribing(true)}
        />
        <Backstage hub={hub} controls={controls} onOpenMember={openMember} />
      </div>
      <aside aria-label="Beside the members">
        {beside}
        <div hidden={Boolean(beside)}>
          <Today hub={hub} onOpenMember={openMember} />
        </div>
      </aside>
      {isDescribing && (
        <HireDialog
          {...hiring}
          onTeammateCreated={() => {
            setTraining(false)
            setDescribing(false)
          }}
          onClose={() => setDescribing(false)}
        />
      )}
    </div>
  )
}

function headline({ team, rows, signals }: Hub, questions: number): string {
  if (!team) return 'Reading the team…'
  if (rows.length === 0) return 'Nobody works here yet.'
  const decisions = signals.reviewInbox?.items.length ?? 0
  const waiting = count(rows, row => waitsOnPerson(row.state)) + decisions + questions
  const working = count(rows, row => row.state === 'Working')
  const done = signals.scoreboard?.error ? 0 : (signals.scoreboard?.completed ?? 0)
  return joinParts([
    waiting === 0 ? 'Nothing needs you' : pluralize(waiting, 'thing needs you', 'things need you'),
    working > 0 && `${working} with a task in work`,
    done > 0 && `${done} done today`,
  ])
}

function useIsWide(root: RefObject<HTMLElement | null>): boolean {
  const [isWide, setWide] = useState(innerWidth >= TWO_COLUMNS.window)
  useLayoutEffect(() => {
    const element = root.current!
    const measure = () => setWide(innerWidth >= TWO_COLUMNS.window && element.offsetWidth >= TWO_COLUMNS.hub)
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    measure()
    return () => observer.disconnect()
  }, [root])
  return isWide
}

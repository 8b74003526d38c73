import { Flag, ListChecks, RefreshCw, X } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import type { TaskBoardLane } from '../../../types'
import { useChatState } from '../../chat/model'
import { useWorkbench } from '../../frame'
import { AddProjectButton } from '../../projects/AddProjectButton'
import { Button, EmptyState, IconButton, SectionLoading, Spinner, usePoll } from '../../ui'
import { toolErrorText } from '../../ui/plainErrorText'
import { boardItems, type TaskBoardItem } from '../model/boardState'
import { withShortIds } from '../model/taskLines'
import '../tasks.css'
import './board.css'
import { BoardContext, createBoardSession, useBoardSession, useBoardState } from './boardContext'
import { HealthLine } from './HealthLine'
import { Lane } from './Lane'
import { PolicyControls } from './PolicyControls'
import { ReviewStateBar, useReviewStates } from './ReviewStateBar'
import { TaskCaptureBar } from './TaskCaptureBar'
import { WorkArea } from './WorkArea'

const REFRESH_MS = 60_000

const MODES = {
  plan: {
    label: 'Plan',
    lanes: ['capture', 'plan'],
    empty: 'Nothing to plan',
    hint: 'Drop a rough idea above to begin.',
  },
  do: {
    label: 'Do',
    lanes: ['doing'],
    empty: 'Nothing is being worked on',
    hint: 'Choose a task in Plan and get it done.',
  },
  review: {
    label: 'Review',
    lanes: ['validate', 'done'],
    empty: 'Nothing to review',
    hint: 'Finished work comes here with its proof.',
  },
} satisfies Record<string, { label: string; lanes: TaskBoardLane[]; empty: string; hint: string }>

type Mode = keyof typeof MODES

/** The tasks of all projects: plan them, see them done, review their proof. */
export function TasksView() {
  const workbench = useWorkbench()
  const [session] = useState(() => createBoardSession(workbench))
  return (
    <BoardContext value={session}>
      <Board />
    </BoardContext>
  )
}

function Board() {
  const { navigation } = useWorkbench()
  const { board } = useBoardSession()
  const [mode, setMode] = useState<Mode>('plan')
  const [reviewState, setReviewState] = useState('')
  const rows = useBoardState(state => state.rows)
  const overrides = useBoardState(state => state.overrides)
  const isLoading = useBoardState(state => state.isLoading)
  useFreshBoard()

  const lanes = useMemo(() => byLane(boardItems({ rows, overrides })), [rows, overrides])
  const reviewStates = useReviewStates(mode === 'review', lanes.validate)
  const only = reviewStates?.keysByLane[reviewState]
  const shown = useMemo(
    () => (only ? { ...lanes, validate: lanes.validate.filter(({ key }) => only.has(key)) } : lanes),
    [lanes, only],
  )
  // Done tasks don't count.
  const countOf = (name: Mode) =>
    MODES[name].lanes.reduce((sum, lane) => sum + (lane === 'done' ? 0 : lanes[lane].length), 0)

  return (
    <div className="tasks-view" data-task-surface-mode={mode}>
      <header className="tasks-head">
        <h1>Tasks</h1>
        <nav className="tasks-modes" aria-label="Task modes">
          {(Object.keys(MODES) as Mode[]).map(name => (
            <Button key={name} look="quiet" aria-pressed={name === mode} onClick={() => setMode(name)}>
              {MODES[name].label} {countOf(name) > 0 && <small>{countOf(name)}</small>}
            </Button>
          ))}
        </nav>
        <IconButton
          label="Missions"
          icon={<Flag />}
          onClick={() => navigation.go({ mainView: 'missions' })}
        />
        <PolicyControls />
        <IconButton
          label="Refresh tasks"
          icon={isLoading ? <Spinner /> : <RefreshCw />}
          onClick={() => board.refreshTaskBoard({ showLoading: true })}
        />
      </header>
      <TaskCaptureBar hidden={mode !== 'plan'} />
      {mode === 'review' && (
        <ReviewStateBar
          lanes={reviewStates?.lanes ?? []}
          total={lanes.validate.length}
          chosen={only ? reviewState : ''}
          onChoose={setReviewState}
        />
      )}
      <ErrorLine />
      {isLoading && rows.length === 0 ? (
        <SectionLoading className="tasks-loading" />
      ) : (
        <Lanes key={mode} mode={mode} lanes={shown} showsProject={rows.length > 1} />
      )}
      <HealthLine />
    </div>
  )
}

type ItemsByLane = Record<TaskBoardLane, TaskBoardItem[]>

function Lanes({ mode, lanes, showsProject }: { mode: Mode; lanes: ItemsByLane; showsProject: boolean }) {
  const { lanes: ids, empty, hint } = MODES[mode]
  const hasFolder = useStore(useWorkbench().projects.state, ({ list }) => list?.some(({ path }) => path))
  /** A snapshot. */
  const [chosen, setChosen] = useState<TaskBoardItem>()
  const items = ids.flatMap(lane => lanes[lane])
  // An action often moves the task out of these lanes. It stays selected until the person chooses another one, which
  // would otherwise come under their pointer.
  const selected =
    Object.values(lanes)
      .flat()
      .find(({ key }) => key === chosen?.key) ?? items[0]
  // The first task stays selected below new ones.
  if (selected && selected.key !== chosen?.key) setChosen(selected)
  if (!selected && !hasFolder)
    return (
      <EmptyState icon={<ListChecks />} title={empty} action={<AddProjectButton />}>
        Tasks are kept in a project’s folder on this computer.
      </EmptyState>
    )
  if (!selected)
    return (
      <EmptyState icon={<ListChecks />} title={empty}>
        {hint}
      </EmptyState>
    )
  const isFinished = selected.lane === 'done' && chosen?.lane !== 'done'
  return (
    <div className="tasks-body">
      <div className="tasks-lanes">
        {ids.map(lane => (
          <Lane
            key={lane}
            lane={lane}
            items={lanes[lane]}
            selectedKey={selected.key}
            showsProject={showsProject}
            onSelect={setChosen}
          />
        ))}
      </div>
      <WorkArea key={selected.key} item={selected} hasLeft={isFinished || !items.includes(selected)} />
    </div>
  )
}

function ErrorLine() {
  const { board } = useBoardSession()
  const error = useBoardState(state => state.error)
  if (!error) return null
  return (
    <div className="tasks-error">
      <p role="alert">{withShortIds(toolErrorText(error, 'That did not work. Try again.'))}</p>
      <IconButton size="small" label="Dismiss" icon={<X />} onClick={() => board.showError('')} />
    </div>
  )
}

/** Agents change tasks behind the board's back: above all with a turn in a task's chat. */
function useFreshBoard(): void {
  const { board } = useBoardSession()
  const projects = useStore(useWorkbench().projects.state, ({ list }) => list)
  const turns = useChatState(({ runningThreads }) =>
    [...runningThreads].filter(id => id.startsWith('task_')).join(),
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are the reasons to read again
  useEffect(() => void board.refreshTaskBoard(), [board, projects, turns])
  usePoll(() => board.refreshTaskBoard(), REFRESH_MS)
}

function byLane(items: TaskBoardItem[]): ItemsByLane {
  const lanes: ItemsByLane = { capture: [], plan: [], doing: [], validate: [], done: [] }
  for (const item of items) lanes[item.lane].push(item)
  return lanes
}

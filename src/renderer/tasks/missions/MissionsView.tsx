import { Flag, RefreshCw } from 'lucide-react'
import { useEffect, useReducer, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { listOf, textOf } from '../../../lib/base/json/fields'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import { useWorkbench } from '../../frame'
import { AddProjectButton } from '../../projects/AddProjectButton'
import {
  Button,
  EmptyState,
  IconButton,
  SectionLoading,
  usePoll,
  useStableCallback,
  WindowedList,
} from '../../ui'
import { plainErrorText } from '../../ui/plainErrorText'
import { readTaskRows } from '../model/readTaskRows'
import { readable } from '../model/taskLines'
import '../tasks.css'
import './missions.css'
import { formatMissionTime, type MissionEntry, missionsViewReducer } from './missionsState'

const RELOAD_MS = 60_000

/** The missions of all projects, the newest first. */
export function MissionsView() {
  const { bridge, projects } = useWorkbench()
  const [state, dispatch] = useReducer(missionsViewReducer, { kind: 'loading' })
  const attempts = useRef(0)

  const load = useStableCallback(async () => {
    const attempt = ++attempts.current
    const rows = await readTaskRows(bridge, projects.state.getState().list ?? [])
    if (attempt !== attempts.current) return
    const missions = rows.flatMap(({ project, projection }) =>
      listOf(projection?.missions).map(mission => ({
        mission,
        projectId: project.id,
        projectName: project.name,
      })),
    )
    const error = missions.length === 0 && rows.find(row => row.error)?.error
    dispatch(
      error
        ? { type: 'loadFailed', message: plainErrorText(error, '') }
        : { type: 'loadSucceeded', missions },
    )
  })
  useEffect(() => {
    void load()
    // Only the end of a run has a code.
    return bridge.onMissionEvent(({ code }) => code !== undefined && load())
  }, [bridge, load])
  usePoll(load, RELOAD_MS)

  function retry(): void {
    dispatch({ type: 'loadStarted' })
    void load()
  }

  return (
    <div className="tasks-view" data-missions-view={state.kind}>
      <header className="tasks-head">
        <h1>Missions</h1>
        <IconButton label="Refresh missions" icon={<RefreshCw />} onClick={load} />
      </header>
      {state.kind === 'loading' && <SectionLoading className="tasks-loading" />}
      {state.kind === 'error' && (
        <EmptyState isFailure title={state.message} action={<Button onClick={retry}>Try again</Button>} />
      )}
      {state.kind === 'ready' && (
        <Missions {...state} onSelect={id => dispatch({ type: 'selectMission', id })} />
      )}
    </div>
  )
}

const keyOf = ({ projectId, mission }: MissionEntry) => `${projectId}:${mission.id}`

function Missions({
  missions,
  selectedId,
  onSelect,
}: {
  missions: MissionEntry[]
  selectedId: string | null
  onSelect: (id: string) => void
}) {
  // Two projects can have a mission with the same id.
  const [projectId, setProjectId] = useState('')
  const named = missions.filter(({ mission }) => mission.id === selectedId)
  const selected = named.find(entry => entry.projectId === projectId) ?? named[0]
  if (!selected) return <NoMissions />
  return (
    <div className="tasks-body tasks-missions">
      <WindowedList
        label="Missions"
        items={missions}
        idOf={keyOf}
        guessHeight={() => 60}
        renderRow={entry => (
          <button
            type="button"
            className="tasks-row"
            aria-current={entry === selected || undefined}
            onClick={() => {
              setProjectId(entry.projectId)
              onSelect(entry.mission.id)
            }}
          >
            <strong>{entry.mission.objective || entry.mission.id}</strong>
            <span className="tasks-row-facts">
              <span className="tasks-row-who">{joinParts([entry.projectName, entry.mission.owner])}</span>
              <span className="tasks-chip" data-status={entry.mission.status}>
                {readable(entry.mission.status)}
              </span>
            </span>
          </button>
        )}
      />
      <MissionDetail {...selected} />
    </div>
  )
}

function NoMissions() {
  const { navigation, projects } = useWorkbench()
  const hasProject = useStore(projects.state, ({ list }) => Boolean(list?.length))
  return (
    <EmptyState
      icon={<Flag />}
      title="No missions yet"
      action={
        hasProject ? (
          <Button onClick={() => navigation.go({ mainView: 'teamChat' })}>Give a teammate a mission</Button>
        ) : (
          <AddProjectButton />
        )
      }
    >
      A mission is an aim that a teammate takes up again and again. Tell a teammate in their chat what to keep
      at, and it is listed here.
    </EmptyState>
  )
}

function MissionDetail({ mission, projectName }: MissionEntry) {
  const check = mission.verifier_result
  return (
    <article className="tasks-work" aria-label="Selected mission">
      <header>
        <small>{projectName}</small>
        <h2>{mission.objective || mission.id}</h2>
      </header>
      <dl className="tasks-mission-fields">
        <MissionField label="Status" value={readable(mission.status)} />
        <MissionField label="Owner" value={mission.owner || 'Unassigned'} />
        <MissionField
          label="Cadence"
          value={joinParts([mission.always_on && 'Always on', readable(mission.cadence)])}
        />
        <MissionField label="Last run" value={formatMissionTime(mission.last_tick_at)} />
        <MissionField label="Next run" value={formatMissionTime(mission.next_run_at)} />
        <MissionField label="Updated" value={formatMissionTime(mission.updated_at || mission.created_at)} />
      </dl>
      <dl className="tasks-mission-fields" data-wide="true">
        <MissionField label="Needs you" value={listOf(mission.human_asks).join('\n')} />
        <MissionField label="Next action" value={mission.next_action} />
        <MissionField label="Stops when" value={mission.stop_condition} />
        <MissionField
          label="Verifier"
          value={joinParts([
            check?.command || textOf(mission.verifier),
            check && (check.passed ? 'passed' : 'failed'),
          ])}
        />
        <MissionField label="Proof" value={mission.proof} />
        <MissionField label="Receipt" value={mission.receipt_path} />
      </dl>
    </article>
  )
}

const MissionField = ({ label, value }: { label: string; value: unknown }) =>
  textOf(value) && (
    <div>
      <dt>{label}</dt>
      <dd className="tasks-text">{textOf(value)}</dd>
    </div>
  )

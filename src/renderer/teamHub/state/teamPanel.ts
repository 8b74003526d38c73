/** What all views of the team share: the rosters, the tasks, the loop's switches, and the one line that tells what happened. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { createSingleFlights } from '../../../lib/base/async/singleFlight'
import { withEntry, without } from '../../../lib/base/records'
import { MISSING_PROJECTION } from '../../../lib/tasks/surface/missingProjection'
import type {
  ArchivedTeamMember,
  ProjectTeamMember,
  TaskProjection,
  TeamHubLaunchAgentStatus,
  TeamHubLoopControlState,
} from '../../../types'
import { type RetryError, retryWithAttemptTimeout } from '../../engines/retryWithAttemptTimeout'
import type { MainView } from '../../frame/mainView'
import type { Navigation } from '../../frame/navigation/navigation'
import { perWindow } from '../../frame/workbench/perWindow'
import type { Projects } from '../../projects/projects'

export interface TeamPanelState {
  commandText: string
  /** A command or a change of the team is being saved. */
  commandBusy: boolean
  /** The current action, or its result. */
  commandNotice: string | null
  /** The hub has the Commander's chat unfolded, and its box speaks to the Commander. */
  showsCommander: boolean
  /** These two are the active project's. */
  loopControl: TeamHubLoopControlState | null
  launchAgentStatus: TeamHubLaunchAgentStatus | null
  loopControlBusy: boolean
  /** The view before the hub. */
  backView: MainView
  /** The last roster that could be read. */
  teamByProject: Record<string, ProjectTeamMember[]>
  archivedByProject: Record<string, ArchivedTeamMember[]>
  homeHiddenByProject: Record<string, boolean>
  rosterFailedByProject: Record<string, boolean>
  taskProjectionByProject: Record<string, TaskProjection | null>
  tasksFailedByProject: Record<string, boolean>
}

/** A roster's loading, for measuring the start. The count comes once the roster is stored. */
export interface RosterNote {
  rosterRequested?: true
  cacheHit?: true
  rosterAttempts?: number
  rosterOutcome?: 'ok' | 'retried' | 'timed_out' | 'failed'
  rosterCount?: number
}

export interface TeamPanelNeeds {
  bridge: Bridge
  projects: Pick<Projects, 'find'>
  navigation: Pick<Navigation, 'state'>
}

export type TeamPanel = ReturnType<typeof teamHubPanelState>

export const teamPanelOf = perWindow(({ bridge, projects, navigation }) =>
  teamHubPanelState({ bridge, projects, navigation }),
)

export const activeRosterFailed = (state: TeamPanelState, projectId: string): boolean =>
  state.rosterFailedByProject[projectId] === true && !state.teamByProject[projectId]

export function teamHubPanelState({ bridge, projects, navigation }: TeamPanelNeeds) {
  const state = createStore<TeamPanelState>(() => ({
    commandText: '',
    commandBusy: false,
    commandNotice: null,
    showsCommander: false,
    loopControl: null,
    launchAgentStatus: null,
    loopControlBusy: false,
    backView: 'chat',
    teamByProject: {},
    archivedByProject: {},
    homeHiddenByProject: {},
    rosterFailedByProject: {},
    taskProjectionByProject: {},
    tasksFailedByProject: {},
  }))
  const shareLoad = createSingleFlights<void>()
  const rosterWatchers = new Set<(note: RosterNote, projectId: string) => void>()
  const latestTaskRead = new Map<string, symbol>()
  const activeProjectId = () => navigation.state.getState().place.projectId
  const activePath = () => projects.find(activeProjectId())?.path
  const setCommandNotice = (commandNotice: string | null) => state.setState({ commandNotice })

  navigation.state.subscribe(({ place }, { place: before }) => {
    if (place.mainView === 'teamHub') rememberBackView(before.mainView)
    // The notice was above the command box.
    else if (before.mainView === 'teamHub') setCommandNotice(null)
    if (place.memberSlug && place.memberSlug !== before.memberSlug) state.setState({ showsCommander: false })
    if (place.projectId !== before.projectId)
      state.setState({ loopControl: null, launchAgentStatus: null, commandNotice: null })
  })

  function rememberBackView(view: MainView): void {
    if (view !== 'teamHub') state.setState({ backView: view })
  }

  const setProjectTeam = (projectId: string, team: ProjectTeamMember[]) =>
    state.setState(({ teamByProject }) => ({ teamByProject: withEntry(teamByProject, projectId, team) }))

  /** Callers during a load share it. Rejects when the roster can't be read. */
  async function loadProjectTeam(projectId: string): Promise<void> {
    const { path, kind } = projects.find(projectId) ?? {}
    if (!path) return
    const localOnly = kind !== 'cloud'
    const note = (fields: RosterNote) => {
      for (const watcher of rosterWatchers) watcher(fields, projectId)
    }
    const read = () =>
      Promise.all([
        bridge.listProjectTeam(path, localOnly),
        bridge.listArchivedMembers({ projectPath: path, projectId }),
      ])

    note({ rosterRequested: true })
    let isShared = true
    const load = shareLoad(`${projectId}:${path}:${localOnly ? 'local' : 'hybrid'}`, async () => {
      isShared = false
      state.setState(known => ({ rosterFailedByProject: without(known.rosterFailedByProject, projectId) }))
      const { value, attempts, outcome } = await retryWithAttemptTimeout(read).catch((error: RetryError) => {
        note({ rosterAttempts: error.attempts, rosterOutcome: error.outcome })
        state.setState(known => ({
          rosterFailedByProject: withEntry(known.rosterFailedByProject, projectId, true),
        }))
        throw error
      })
      note({ rosterAttempts: attempts, rosterOutcome: outcome })
      if (projects.find(projectId)?.path !== path) return
      const [roster, archive] = value
      if (archive.ok)
        state.setState(known => ({
          archivedByProject: withEntry(known.archivedByProject, projectId, archive.members ?? []),
          homeHiddenByProject: withEntry(known.homeHiddenByProject, projectId, archive.homeHidden === true),
        }))
      const team = [
        ...new Map(roster.filter(({ slug }) => slug).map(member => [member.slug, member])).values(),
      ]
      setProjectTeam(projectId, team)
      note({ rosterCount: team.length })
    })
    if (isShared) note({ cacheHit: true })
    return load
  }

  /** For callers that go on either way: a failure is noted in `rosterFailedByProject`. */
  const reloadProjectTeam = (projectId: string): Promise<void> => loadProjectTeam(projectId).catch(() => {})

  /** Known tasks stay if the read fails. */
  async function reloadTaskProjection(projectId = activeProjectId()): Promise<void> {
    const path = projects.find(projectId)?.path
    if (!path) return
    const read = Symbol()
    latestTaskRead.set(projectId, read)
    const answer = await bridge.readTaskProjection(path).catch(() => undefined)
    const isRead = answer && (!answer.error || answer.error === MISSING_PROJECTION)
    if (latestTaskRead.get(projectId) !== read) return
    state.setState(known => ({
      tasksFailedByProject: withEntry(known.tasksFailedByProject, projectId, !isRead),
      ...(isRead && {
        taskProjectionByProject: withEntry(known.taskProjectionByProject, projectId, answer.projection),
      }),
    }))
  }

  async function refresh<Field extends 'loopControl' | 'launchAgentStatus'>(
    field: Field,
    read: (projectPath: string) => Promise<TeamPanelState[Field]>,
  ): Promise<void> {
    const path = activePath()
    const value = path ? await read(path).catch(() => null) : null
    if (path === activePath()) state.setState({ [field]: value })
  }

  const refreshLoopControl = () => refresh('loopControl', bridge.getTeamHubLoopControl)

  /** Rejects if the switch isn't changed. */
  async function controlLoopCadence(
    action: 'pause' | 'resume',
    projectId = activeProjectId(),
  ): Promise<void> {
    const projectPath = projects.find(projectId)?.path
    if (!projectPath) throw new Error('Loop control is unavailable for this project.')
    state.setState({ loopControlBusy: true })
    try {
      const reason = action === 'pause' ? 'Paused from Team.' : 'Resumed from Team.'
      const { ok, error } = await bridge.setTeamHubLoopControl({
        projectPath,
        action,
        actor: 'human',
        reason,
      })
      if (ok === false) throw new Error(error || `Could not ${action} the loop.`)
    } finally {
      await refreshLoopControl()
      state.setState({ loopControlBusy: false })
    }
  }

  return {
    state,
    setCommandText: (commandText: string) => state.setState({ commandText }),
    setCommandBusy: (commandBusy: boolean) => state.setState({ commandBusy }),
    setShowsCommander: (showsCommander: boolean) => state.setState({ showsCommander }),
    setCommandNotice,
    setProjectTeam,
    loadProjectTeam,
    reloadProjectTeam,
    retryActiveRoster: () => reloadProjectTeam(activeProjectId()),
    reloadTaskProjection,
    refreshLoopControl,
    refreshLaunchAgentStatus: () => refresh('launchAgentStatus', bridge.getTeamHubLaunchAgentStatus),
    controlLoopCadence,

    findMember: (projectId: string, slug: string): ProjectTeamMember | undefined =>
      state.getState().teamByProject[projectId]?.find(member => member.slug === slug),

    updateMember(projectId: string, slug: string, change: Partial<ProjectTeamMember>): void {
      const team = state.getState().teamByProject[projectId]
      if (team)
        setProjectTeam(
          projectId,
          team.map(member => (member.slug === slug ? { ...member, ...change } : member)),
        )
    },

    watchRosterLoads(watcher: (note: RosterNote, projectId: string) => void): () => void {
      rosterWatchers.add(watcher)
      return () => rosterWatchers.delete(watcher)
    },
  }
}

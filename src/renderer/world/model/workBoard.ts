import { createStore } from 'zustand/vanilla'
import { normalizeWorkPlaces, type WorkPlace, type WorkSnapshot } from '../../../lib/world/view/workPlaces'
import type { WorldMember } from '../../../types'
import { createAttempts, LOADING, type Reading, readWhile, ready, UNAVAILABLE } from './freshness'
import type { Surroundings } from './surroundings'

interface WorkState {
  snapshot: Reading<WorkSnapshot>
  page: number
  /** An object of the current snapshot: a new snapshot ends the selection. */
  selected?: WorkPlace
  proof?: Reading<{ proof: string | null; truncated: boolean }>
}

export const claimedPlaces = ({ snapshot }: Pick<WorkState, 'snapshot'>): WorkPlace[] =>
  ready(snapshot)?.places.filter(({ claimedBy }) => claimedBy) ?? []

export function createWorkBoard(around: Surroundings) {
  const { bridge, projectId, whileShown } = around
  const state = createStore<WorkState>(() => ({ snapshot: LOADING, page: 0 }))
  const next = { work: createAttempts(), proof: createAttempts() }
  const isSelected = (task: WorkPlace) => () => state.getState().selected === task
  const shownTime = () => ready(state.getState().snapshot)?.generatedAt ?? ''

  const loadWork = () =>
    readWhile(
      next.work(whileShown()),
      () => bridge.worldLocalWork(projectId),
      work => {
        const snapshot = work.status === 'ready' && normalizeWorkPlaces(work.projection)
        state.setState({
          snapshot: snapshot ? { status: 'ready', ...snapshot } : UNAVAILABLE,
          page: 0,
          selected: undefined,
        })
      },
    )

  function readTaskProof(task: WorkPlace): Promise<void> {
    const { id, version, title, status } = task
    state.setState({ proof: LOADING })
    return readWhile(
      next.proof(whileShown(isSelected(task))),
      () => bridge.worldLocalWorkDetail(projectId, { id, version, title, status, generatedAt: shownTime() }),
      proof => state.setState({ proof }),
    )
  }

  const openTaskClaimant = (task: WorkPlace, member: WorldMember) =>
    around.openChat(member, {
      holds: isSelected(task),
      request: { kind: 'task', id: task.id, title: task.title },
      check: {
        async confirm() {
          const answer = await bridge.worldLocalWork(projectId)
          const fresh = answer.ok ? normalizeWorkPlaces(answer.projection) : undefined
          const place =
            fresh?.generatedAt === shownTime() ? fresh.places.find(({ id }) => id === task.id) : undefined
          return (
            place?.version === task.version && place.title === task.title && place.claimedBy === member.slug
          )
        },
        otherwise: 'The recorded claim could not be confirmed. Refresh project work and try again.',
      },
    })

  function select(task?: WorkPlace): void {
    state.setState({ selected: task, proof: undefined })
    around.show({ kind: 'work' })
    if (task) void readTaskProof(task)
  }

  return {
    state,
    loadWork,
    openTaskClaimant,
    select,
    turnTo: (page: number) => state.setState({ page }),

    open(): void {
      state.setState({ page: 0 })
      select()
    },
  }
}

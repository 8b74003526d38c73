/** What the Commander remembers of the one child task that it supervises on the way to a goal. Pages may import this. */
import { listOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { lineStart } from '../../base/text/plainText'

export const COMMANDER_SUPERVISOR_SCHEMA = 'tarquen.team_commander_supervisor.v1'
export const COMMANDER_SUPERVISOR_FILE = '.nuvro/state/team-commander-supervisor.json'

/** The `action` of a child that hasn't reported back. */
export const CHILD_AT_WORK = 'running child worker'

const DECISIONS = ['next', 'wait', 'ask', 'stop'] as const
const LONGEST_LIST = 6

export const teamCommanderSupervisorPath = (root: string): string => `${root}/${COMMANDER_SUPERVISOR_FILE}`

/** Null clears the record. Undefined: `value` is no record. */
export function normalizeTeamCommanderSupervisorPayload(value: unknown, fallbackProjectId: unknown = '') {
  if (value === null || value === undefined) return null
  if (!isRecord(value)) return undefined
  const projectId = clean(value.projectId, 120) || clean(fallbackProjectId, 120)
  if (!projectId) return undefined

  const activeChild = normalizeCommanderSupervisorChild(value.activeChild)
  const children = newestChildren(
    listOf(value.children).flatMap(child => normalizeCommanderSupervisorChild(child) ?? []),
  )
  if (activeChild && !children.some(({ taskRef }) => taskRef === activeChild.taskRef))
    children.push(activeChild)
  return {
    schema: COMMANDER_SUPERVISOR_SCHEMA,
    projectId,
    updatedAt: timeOrNow(value.updatedAt),
    latestIntent: clean(value.latestIntent, 360),
    activeChild,
    children: newestChildren(children),
    proofQueue: lastLines(value.proofQueue, 360),
    blockers: lastLines(value.blockers, 240),
    nextDecision: normalizeCommanderSupervisorDecision(value.nextDecision),
    compactMemory: lastLines(value.compactMemory, 240),
    source: clean(value.source || 'team-hub-commander', 80),
  }
}

/** Running children always stay, or nobody would tell that a reload has ended one. */
const newestChildren = <Child extends { action: string }>(children: Child[]): Child[] =>
  children.filter(({ action }, index) => action === CHILD_AT_WORK || index >= children.length - LONGEST_LIST)

const normalizeCommanderSupervisorDecision = (value: unknown) =>
  DECISIONS.find(decision => decision === value) ?? 'idle'

function normalizeCommanderSupervisorChild(value: unknown) {
  if (!isRecord(value) || !clean(value.taskRef, 80)) return null
  return {
    taskRef: clean(value.taskRef, 80),
    work: clean(value.work, 160),
    action: clean(value.action, 160),
    state: clean(value.state, 80),
    next: clean(value.next, 240),
    proof: clean(value.proof, 360),
    backend: clean(value.backend, 80),
    updatedAt: timeOrNow(value.updatedAt),
  }
}

const clean = (value: unknown, longest: number): string => lineStart(String(value || ''), longest)

const lastLines = (list: unknown, longest: number): string[] =>
  listOf(list)
    .flatMap(line => clean(line, longest) || [])
    .slice(-LONGEST_LIST)

const timeOrNow = (value: unknown): number => (Number.isFinite(Number(value)) ? Number(value) : Date.now())

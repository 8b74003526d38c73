/**
 * When the Commander wants a next goal and real work is due, the best of that work becomes the next goal, instead of a
 * task about choosing one. Only work that can run beside it stays in the pass.
 */
import { type Fields, textOf } from '../../../base/json/fields'
import { sortedBy } from '../../../base/lists'
import { idsOf } from './candidates'
import { taskRefFrom } from './taskRules'
import { longestWaitingFirst, type Turns } from './turns'
import type { LoopTickAction, NextGoalAction } from './types'

export interface ProjectWork {
  tasks: Fields[]
  missions: Fields[]
}

export interface Selection {
  actions: (LoopTickAction | NextGoalAction)[]
  concreteSelectionCount: 0 | 1
  candidateReport: ReturnType<typeof supervisorCandidateReport>
}

interface Candidate extends LoopTickAction {
  /** Empty when it may run. */
  supervisorCandidateBlockedReason: string
  supervisorCandidateIndex: number
  supervisorCandidateScore: number
}

export function mergeSupervisorNextGoalWithConcreteLanes(
  ticks: LoopTickAction[],
  nextGoal: NextGoalAction | undefined,
  work: ProjectWork,
  turns: Turns,
): Selection {
  if (!nextGoal) return { actions: ticks, concreteSelectionCount: 0, candidateReport: [] }
  const candidates = ticks.map((tick, index) => ({
    ...tick,
    supervisorCandidateBlockedReason: blockedReason(tasksOf(tick, work), nextGoal),
    supervisorCandidateIndex: index,
    supervisorCandidateScore: supervisorCandidateScore(tick, index),
  }))
  const [best, ...others] = rankLoopActionsForSupervisor(candidates, turns)
  for (const other of others)
    other.supervisorCandidateBlockedReason = supervisorParallelBlockedReason(other, best!, work)
  const candidateReport = supervisorCandidateReport(candidates, best)
  if (!best) return { actions: [...ticks, nextGoal], concreteSelectionCount: 0, candidateReport }

  const { parentTaskRef, parentTaskTitle, supervisorDecision, proof, projectStatePath } = nextGoal
  const selected = {
    ...best,
    supervisorBoundary: { parentTaskRef, parentTaskTitle, supervisorDecision, proof, projectStatePath },
    nextCheckLine: [best.nextCheckLine, `selected by Commander supervisor after ${parentTaskRef}`]
      .filter(Boolean)
      .join(' | '),
  }
  return { actions: [selected, ...others.filter(isFree)], concreteSelectionCount: 1, candidateReport }
}

function blockedReason(tasks: Fields[], { parentTaskRef }: NextGoalAction): string {
  if (tasks.some(task => taskRefFrom(task) === parentTaskRef)) return 'same parent task'
  const coordinates = (task: Fields) =>
    /^(Loop Supervisor sidecar|Commander next goal)/i.test(textOf(task.title))
  return tasks.some(coordinates) ? 'coordination task' : ''
}

function supervisorCandidateScore(tick: LoopTickAction, index: number): number {
  const speaksOfMission = /\bmission\b/i.test(`${tick.title} ${tick.commandText}`)
  const hasProof = /\bproof|verify|verifier|receipt\b/i.test(`${tick.guardrailLine} ${tick.nextCheckLine}`)
  return 1000 - index + (tick.missionId ? 500 : 0) + (speaksOfMission ? 100 : 0) + (hasProof ? 25 : 0)
}

/** Turns come before the score, or blocked work would keep its owner's other work out of every pass. */
const rankLoopActionsForSupervisor = (candidates: Candidate[], turns: Turns): Candidate[] =>
  longestWaitingFirst(
    sortedBy(candidates.filter(isFree), candidate => -candidate.supervisorCandidateScore),
    turns,
  )

function supervisorParallelBlockedReason(tick: Candidate, selected: Candidate, work: ProjectWork): string {
  if (tick.runIds.some(id => selected.runIds.includes(id))) return 'parallel run conflict'
  const busy = ownersOf(selected, work)
  return ownersOf(tick, work).some(owner => busy.includes(owner)) ? 'parallel owner conflict' : ''
}

const supervisorCandidateReport = (candidates: Candidate[], selected: Candidate | undefined) =>
  candidates.map(candidate => ({
    executionId: candidate.executionId,
    kind: candidate.kind,
    title: candidate.title,
    missionId: candidate.missionId,
    runIds: candidate.runIds,
    score: candidate.supervisorCandidateScore,
    blockedReason: candidate.supervisorCandidateBlockedReason,
    selected: candidate === selected,
  }))

const isFree = (candidate: Candidate) => !candidate.supervisorCandidateBlockedReason

const tasksOf = (tick: LoopTickAction, { tasks }: ProjectWork): Fields[] =>
  idsOf('task', tick.runIds).flatMap(id => tasks.filter(task => task.id === id))

function ownersOf(tick: LoopTickAction, work: ProjectWork): string[] {
  const mission = work.missions.find(({ id }) => id === tick.missionId)
  const ofTasks = tasksOf(tick, work).flatMap(task => [task.owner, task.claimed_by])
  return [...ofTasks, mission?.owner].filter(Boolean).map(String)
}

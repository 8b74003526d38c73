/** How the Commander's record of what it supervises follows a child's run. */
import type { TaskProjectionTask } from '../../../../types'
import { taskDisplayRef } from '../../../tasks/taskDisplay'
import { CHILD_AT_WORK, type normalizeTeamCommanderSupervisorPayload } from '../../loop/commanderSupervisor'
import { isOpenTask } from '../operating/existingWork'
import { cut, withoutRawIds } from '../text'
import { type CommanderSupervisorBoundary, proofLooksMissing, type SupervisorDecision } from './boundary'
import { supervisorProofLine } from './cards'

export type CommanderSupervisor = NonNullable<ReturnType<typeof normalizeTeamCommanderSupervisorPayload>>
type Known = CommanderSupervisor | null | undefined
type Child = NonNullable<CommanderSupervisor['activeChild']>

export type SupervisedChild = Pick<Child, 'taskRef' | 'work' | 'backend'>

export const RUNNING_CHILD = {
  intro: 'The worker is running. You can keep talking here while I watch proof.',
  action: CHILD_AT_WORK,
  state: 'proof pending',
  next: 'watching worker and reporting here',
}

export const isUnreported = ({ action }: Child): boolean => action === RUNNING_CHILD.action

export const afterStart = (known: Known, child: SupervisedChild, intent: string, now: number) => ({
  ...withChild(known, {
    ...child,
    action: RUNNING_CHILD.action,
    state: RUNNING_CHILD.state,
    next: RUNNING_CHILD.next,
    proof: '',
    updatedAt: now,
  }),
  latestIntent: withoutRawIds(intent),
  nextDecision: 'wait' as const,
})

const STATES = { next: 'proof-ready', ask: 'needs input', stop: 'stopped', wait: 'proof pending' }

/** The open tasks whose workers have asked the person something, the newest question last. */
export const waitingTasks = (known: Known, tasks: readonly TaskProjectionTask[] = []): TaskProjectionTask[] =>
  (known?.children ?? [])
    .filter(({ state }) => state === STATES.ask)
    .flatMap(child => openTaskOf(child, tasks) ?? [])

/** The report of a child that went with its window. */
export const CUT_OFF =
  'This stopped when its window was closed or reloaded. Say "keep going" to pick it up again.'

/**
 * What "keep going" takes up first, whoever does it: the work that has just stopped, then what was cut off before. It may
 * also answer a question, if that was the last thing to happen.
 */
export function stoppedTask(
  known: Known,
  tasks: readonly TaskProjectionTask[],
): TaskProjectionTask | undefined {
  const { activeChild, children = [] } = known ?? {}
  if (activeChild?.state === STATES.ask) return undefined
  const cutOff = children.filter(({ proof }) => proof === CUT_OFF).reverse()
  const stopped = activeChild?.state === STATES.stop ? [activeChild, ...cutOff] : cutOff
  return stopped.flatMap(child => openTaskOf(child, tasks) ?? [])[0]
}

const openTaskOf = ({ taskRef }: Child, tasks: readonly TaskProjectionTask[]) =>
  tasks.find(task => taskDisplayRef(task) === taskRef && isOpenTask(task))

/** The person's words were no answer to `asked`, so it waits on. */
export const afterOtherWords = (known: Known, asked: Child) => ({
  ...withChild(known, asked),
  nextDecision: 'ask' as const,
})

/**
 * A typed decision: a hold keeps the loop from choosing a next goal, and "next" lifts every hold. With "next" or
 * "stop", the person leaves open questions unanswered.
 */
export function afterControl(
  { activeChild, children }: CommanderSupervisor,
  decision: SupervisorDecision,
): Partial<CommanderSupervisor> {
  if (decision === 'wait' || decision === 'ask') return { nextDecision: decision }
  const letGo = (child: Child) => (child.state === STATES.ask ? { ...child, state: STATES.stop } : child)
  const isAtWork = activeChild && isUnreported(activeChild)
  return {
    nextDecision: decision === 'next' && isAtWork ? 'wait' : decision,
    activeChild: activeChild && letGo(activeChild),
    children: children.map(letGo),
  }
}

export function afterReport(
  known: Known,
  child: SupervisedChild,
  answer: string,
  boundary: CommanderSupervisorBoundary,
  now: number,
) {
  const { decision, reason } = boundary
  const proof = withoutRawIds(supervisorProofLine(answer, boundary))
  const state = decision === 'wait' && proofLooksMissing(answer) ? 'proof missing' : STATES[decision]
  const others = known?.blockers.filter(line => !line.startsWith(`${child.taskRef}: `)) ?? []
  return {
    ...withChild(known, { ...child, action: 'proof callback', state, next: reason, proof, updatedAt: now }),
    nextDecision: decision,
    proofQueue: [...(known?.proofQueue ?? []), ...(decision === 'next' ? [proof] : [])],
    blockers: decision === 'ask' || decision === 'stop' ? [...others, `${child.taskRef}: ${proof}`] : others,
    compactMemory: [...(known?.compactMemory ?? []), `${child.taskRef} ${state}: ${cut(child.work, 120)}`],
  }
}

const withChild = (known: Known, child: Child): Partial<CommanderSupervisor> => ({
  ...known,
  activeChild: child,
  children: [...(known?.children.filter(({ taskRef }) => taskRef !== child.taskRef) ?? []), child],
})

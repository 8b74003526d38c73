/** How the Commander's record of what it supervises follows a child's run. */
import type { normalizeTeamCommanderSupervisorPayload } from '../../loop/commanderSupervisor'
import { cut, withoutRawIds } from '../text'
import { type CommanderSupervisorBoundary, proofLooksMissing } from './boundary'
import { supervisorProofLine } from './cards'

export type CommanderSupervisor = NonNullable<ReturnType<typeof normalizeTeamCommanderSupervisorPayload>>
type Known = CommanderSupervisor | null | undefined
type Child = NonNullable<CommanderSupervisor['activeChild']>

export type SupervisedChild = Pick<Child, 'taskRef' | 'work' | 'backend'>

export const RUNNING_CHILD = {
  intro: 'The worker is running. You can keep talking here while I watch proof.',
  action: 'running child worker',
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

/** The model's values in words. */
import type { Backend } from '../../../../types'
import type {
  TeamHubExecutionHandle,
  TeamHubGoalHandle,
  TeamHubLoopStage,
  TeamHubRunState,
  TeamHubStateSource,
} from '../types'

export const loopStageLabel = wordsFor<TeamHubLoopStage>(
  {
    plan: 'planning',
    review: 'in review',
    do: 'doing',
    validate: 'validating',
    retry: 'retrying',
    done: 'done',
  },
  'waiting',
)

export const statePhrase = wordsFor<TeamHubRunState>(
  {
    needs: 'waiting on you',
    passed: 'validated',
    failed: 'blocked',
    running: 'running',
    queued: 'queued',
  },
  'waiting',
)

export const goalHandleLabel = wordsFor<TeamHubGoalHandle>({ '/goal': 'goal', task: 'task' }, 'manual')

export const executionHandleLabel = wordsFor<TeamHubExecutionHandle>(
  { '/loop': 'loop', cron: 'scheduled' },
  'manual',
)

export const stateSourceLabel = wordsFor<TeamHubStateSource>(
  {
    goal_file: 'goal file',
    mission: 'mission',
    task_projection: 'task projection',
    activity: 'live activity',
  },
  'manual',
)

export const backendLabel = wordsFor<Backend>(
  {
    'nuvro2-fast': 'Nuvro 2 Fast',
    'nuvro2-pro': 'Nuvro 2 Pro',
    'nuvro-api': 'Nuvro 2 Pro',
    'nuvro2-max': 'Nuvro 2 Max',
    cursor: 'Nuvro Code Fast',
    claude: 'Claude',
    codex: 'Codex',
    devin: 'Devin',
    antigravity: 'Antigravity',
  },
  'Nuvro',
)

const CYCLE_CHIPS: Record<TeamHubLoopStage, string> = {
  plan: 'Plan',
  review: 'Review',
  do: 'Doing',
  validate: 'Check',
  retry: 'Retry',
  waiting: 'Wait',
  done: 'Done',
}

export const teamHubCycleChipLabel = (stage?: TeamHubLoopStage | null): string | null =>
  stage ? CYCLE_CHIPS[stage] : null

function wordsFor<Value extends string>(words: Partial<Record<Value, string>>, otherwise: string) {
  return (value?: Value): string => (value && words[value]) || otherwise
}

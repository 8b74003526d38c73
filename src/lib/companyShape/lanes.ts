/** The batch's split into lanes. Each is integrated, approved, merged, deployed and canaried separately. */
import { DOCUMENTS } from './batch'

export interface Lane {
  title: string
  /** In merge order. */
  prs: readonly number[]
  feedbackIds: readonly string[]
  traces: readonly string[]
  canaries: readonly string[]
  rollback: string
  whyThisSlice: string
}

export const SPLIT_PLAN_PATH = DOCUMENTS.splitPlan

/** In order of recommendation: the first ready lane is proposed. */
export const LANES: ReadonlyMap<string, Lane> = new Map([
  [
    'lane-a-scheduler',
    {
      title: 'Scheduler reliability',
      prs: [67],
      feedbackIds: ['feedback-scheduler'],
      traces: ['trace-scheduler'],
      canaries: ['a scheduled job runs once, at its time'],
      rollback: 'Revert the merge of PR #67 and deploy again.',
      whyThisSlice: 'It changes only when jobs run, and one scheduled job proves it.',
    },
  ],
  [
    'lane-b-transport',
    {
      title: 'Message transport',
      prs: [68],
      feedbackIds: ['feedback-transport'],
      traces: ['trace-transport'],
      canaries: ['a test message is delivered once, with its reply'],
      rollback: 'Revert the merge of PR #68 and deploy again.',
      whyThisSlice: 'It changes only how messages travel, and no other lane rests on it.',
    },
  ],
  [
    'lane-c-business-stripe',
    {
      title: 'Business accounts and payments',
      prs: [69],
      feedbackIds: ['feedback-business-payments'],
      traces: ['trace-business-payments'],
      canaries: ['a business account reads its payment state without a charge'],
      rollback: 'Revert the merge of PR #69, deploy again, and check the payments made in between.',
      whyThisSlice: 'It touches money, so it gets a decision and a canary of its own.',
    },
  ],
  [
    'lane-d-media',
    {
      title: 'Media handling',
      prs: [70],
      feedbackIds: ['feedback-media'],
      traces: ['trace-media'],
      canaries: ['an uploaded picture can be read back'],
      rollback: 'Revert the merge of PR #70 and deploy again.',
      whyThisSlice: 'It changes only how media is stored and served.',
    },
  ],
  [
    'lane-e-ai-runtime',
    {
      title: 'AI runtime',
      prs: [71],
      feedbackIds: ['feedback-ai-runtime'],
      traces: ['trace-ai-runtime'],
      canaries: ['an agent turn with a tool call ends with an answer'],
      rollback: 'Revert the merge of PR #71 and deploy again.',
      whyThisSlice: 'Every agent turn passes through it, so it goes last and alone.',
    },
  ],
])

export const FEEDBACK_LANE_SEQUENCE = [...LANES.keys()]

/** Used by a step without `--lane`. */
export const DEFAULT_LANE = 'lane-a-scheduler'

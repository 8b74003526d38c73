/** What the lab's picture shows of a campaign: each room lights up when the research reaches it. */
import { isRunning, partyOf, scoreOf } from '../../../../lib/apps/zeroDizevudi/words'
import type {
  CampaignActivity,
  CampaignMission,
  CampaignState,
  CampaignView,
  CheckScore,
} from '../../../../types'

/** Entry, hypothesis, experiment, notebook, results, conclusion. */
export type Room = 'entry' | 'hyp' | 'exp' | 'note' | 'res' | 'con'

export interface LabScene {
  title: string
  state?: CampaignState
  activity?: CampaignActivity
  lit: Partial<Record<Room, boolean>>
  /** The room with the current work. */
  room: Room
  blink?: 'gold' | 'orb'
  bet: boolean
  benches: CampaignMission[]
  /** How full the notebook is. */
  pages: number
  /** Whether the test passes, once it has run. */
  judge?: boolean
  score?: CheckScore
  trophy: boolean
  loop: boolean
  party: string[]
  lead: string
}

const EMPTY_LAB: LabScene = {
  ...{ title: 'Zero Dizevudi', lit: { entry: true }, room: 'entry', bet: false, benches: [], pages: 0 },
  ...{ trophy: false, loop: false, party: [], lead: '' },
}

export function labScene(
  campaign: CampaignView | undefined,
  working = false,
  activity: CampaignActivity[] = [],
): LabScene {
  if (!campaign) return EMPTY_LAB
  const { title, state, missions } = campaign
  const did = (kind: CampaignActivity['kind']) => activity.filter(item => item.kind === kind).length
  const ended = missions.filter(({ status }) => status === 'ended').length
  const isMissionRunning = missions.some(isRunning)
  const isBusy = working || isMissionRunning
  const newest = activity.at(-1)
  const test = activity.findLast(item => item.kind === 'test')

  function room(): Room {
    if (state === 'done') return 'con'
    if (state === 'needs_you') return 'exp'
    if (isBusy && newest) return newest.kind === 'note' ? 'note' : newest.kind === 'test' ? 'res' : 'exp'
    if (isMissionRunning) return 'exp'
    if (working) return missions.length > 0 ? 'res' : 'hyp'
    return ended > 0 ? 'note' : 'hyp'
  }

  return {
    title,
    state,
    activity: newest,
    lit: {
      entry: true,
      hyp: true,
      exp: missions.length + did('edit') + did('run') > 0,
      note: ended + did('note') > 0,
      res: ended + did('test') > 0 || campaign.judge_runs > 1,
      con: state === 'done',
    },
    room: room(),
    blink: state === 'needs_you' ? 'gold' : isBusy ? 'orb' : undefined,
    bet: campaign.bet !== null,
    benches: missions.slice(-3),
    pages: Math.max(ended, did('note')),
    judge: test ? test.pass === test.total : campaign.last_judge?.passed,
    score: test ? { pass: test.pass, total: test.total } : (scoreOf(campaign.answer.text) ?? undefined),
    trophy: state === 'done' && campaign.stop_reason === 'judge_passed',
    loop: ended > 1,
    party: partyOf(campaign).slice(0, 4),
    lead: campaign.owner,
  }
}

import type { Outcome } from './result'
import type { WorldCampaign } from './world'

export type CampaignState = WorldCampaign['state']

/** A campaign as the command-line tool shows it, as far as anybody reads it. */
export interface CampaignView {
  id: string
  title: string
  /** The command that passes once the goal is reached. */
  judge: string
  owner: string
  bet: { text: string; wrong_if?: string | null } | null
  seats: { member: string }[]
  state: CampaignState
  stop_reason: string | null
  answer: { text: string | null; confidence: string }
  /** In dollars. */
  budget: { total: number; spent: number; reserved: number; available: number }
  asks: { id: string; question: string }[]
  missions: CampaignMission[]
  judge_runs: number
  last_judge: { passed: boolean; reading?: unknown } | null
}

export interface CampaignMission {
  id: string
  member: string | null
  status: 'claimed' | 'running' | 'ended' | (string & {})
  outcome: 'kept' | 'failed' | 'reverted' | 'fault' | (string & {}) | null
  reason?: string
  cost_usd: number | null
  /** What it was given, until its cost is known. */
  estimate_usd?: number | null
}

export interface MissionNote {
  objective: string
  next: string
  /** Relative to the campaign's folder. */
  receipt: string | null
  check: string
  report?: string
}

export interface CheckScore {
  pass: number
  total: number
}

export interface TestReading {
  passed: boolean
  score: CheckScore | null
  checks: { ok: boolean; text: string }[]
}

export type CampaignActivity = { who: string; text: string } & (
  | ({ kind: 'test' } & CheckScore)
  | { kind: 'read' | 'note' | 'edit' | 'run'; at: string }
)

/** What waits for the person: a question to decide, or news to acknowledge. */
export type TurnCard = { key: string; text: string } & ({ kind: 'decide'; askId: string } | { kind: 'learn' })

export interface CampaignTeammate {
  slug: string
  role: string
  about: string
}

export interface CampaignRow {
  id: string
  folderName: string
  /** Its background run is alive. */
  working: boolean
  /** The tool's word for it: a page checks the record before it shows it. */
  campaign: CampaignView | null
  error?: string
}

export interface CampaignDetail extends Omit<CampaignRow, 'error'> {
  campaign: CampaignView
  folder: string
  next: unknown
  missions: ({ id: string } & Partial<MissionNote>)[]
  turn: TurnCard[]
  team: CampaignTeammate[]
  engine: string
  shifts: boolean
  live: string[]
  activity: CampaignActivity[]
  /** Why the last run ended, where the state doesn't say it. */
  stopped: string | null
}

export interface CampaignRosterRow {
  slug: string
  engine: string | null
  model: string | null
  /** Somebody chose it: it isn't the automatic pick. */
  set: boolean
  job: string | null
  line: string | null
}

export interface CampaignRoster {
  team: CampaignRosterRow[]
  onCampaign: string[]
  engines: { id: string; label: string; tool: string; models: string[] }[]
}

export interface TownLabSetting {
  /** The business at which the lab shows; empty while it shows nowhere. */
  slug: string
  public: boolean
}

export interface TalkTurn {
  who: string
  text: string
}

export interface CampaignStart {
  folder: string
  goal: string
  lead: string
  judge: string
  bet?: string
  wrongIf?: string
  id?: string
  budget?: number
}

type OfCampaign<Fields = unknown> = { id: string } & Fields

/** What each operation of Zero Dizevudi is sent, and what it answers when it works. */
interface CampaignOperations {
  status: [unknown, { cli: string }]
  list: [unknown, { campaigns: CampaignRow[] }]
  view: [OfCampaign, CampaignDetail]
  engines: [unknown, { engines: { id: string; label: string; detail: string }[]; fallback: string }]
  'world-lab': [unknown, TownLabSetting]
  'set-world-lab': [TownLabSetting, TownLabSetting]
  roster: [OfCampaign, CampaignRoster]
  'set-member': [OfCampaign<{ member: string; engine: string | null; model: string | null }>, unknown]
  run: [OfCampaign<{ engine: string; shifts?: boolean }>, { already?: true }]
  judge: [OfCampaign, TestReading]
  answer: [OfCampaign<{ askId: string; text: string }>, unknown]
  seen: [OfCampaign<{ key: string }>, unknown]
  control: [OfCampaign<{ verb: 'pause' | 'resume' | 'stop' | 'clear' }>, { cleared?: number }]
  talk: [
    OfCampaign<{ member: string; message: string; history: TalkTurn[] }>,
    { reply: string; rule: string },
  ]
  note: [OfCampaign<{ rule: string }>, unknown]
  inspect: [{ folder: string }, { name: string; files: number; members: string[] }]
  draft: [
    { folder: string; goal: string },
    { draft: TestReading & Record<'id' | 'title' | 'judge' | 'why', string> },
  ]
  start: [CampaignStart, { id: string; installed: boolean }]
}

export type CampaignOp = keyof CampaignOperations
export type CampaignFields<Op extends CampaignOp> = CampaignOperations[Op][0]
export type CampaignAnswer<Op extends CampaignOp> = CampaignOperations[Op][1]

/** `refused`: the tool won't start a campaign whose test passes already. */
export type CampaignOutcome<Op extends CampaignOp> = Outcome<CampaignAnswer<Op>> & { refused?: boolean }

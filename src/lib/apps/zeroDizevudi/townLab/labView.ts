/**
 * The picture of a campaign that the town shows, perhaps to anybody. It contains no paths, costs, keys, cards or
 * lessons, and unknown fields stay empty.
 */
import { posix } from 'node:path'
import type { CampaignDetail, CampaignMission, CampaignState, TownLabSetting } from '../../../../types'
import { textOf } from '../../../base/json/fields'
import { ellipsize } from '../../../base/text/plainText'
import { withLists } from '../campaignTool'
import { hasFailed, isRunning, nameOf } from '../words'

const LAB_STATE: Record<CampaignState, string> = {
  running: 'working',
  needs_you: 'needs_you',
  resting: 'resting',
  queued: 'resting',
  paused: 'paused',
  out_of_budget: 'paused',
  done: 'done',
}

const MONEY = /\$ ?\d[\d,.]*/g
/** Matches anywhere in a word, as keys may follow quotes and equals signs. Losing a harmless word does no harm. */
const SECRET = /(?:[spr]k[-_]|gh[pousr]_|github_pat_|glpat-|xox[a-z]-|eyJ)[\w.-]{16,}|[\da-fA-F]{32,}/
const PATH_WORD = /^([^\p{L}\p{N}~./\\]*)(.*?)([^\p{L}\p{N}]*)$/u

export const labText = (text: unknown, max: number): string =>
  ellipsize(
    textOf(text)
      .replace(MONEY, '')
      .split(/\s+/)
      .filter(word => !SECRET.test(word))
      .map(word => (/[/\\]/.test(word) ? fileNameIn(word) : word))
      .filter(Boolean)
      .join(' '),
    max,
  )

export interface LabSource extends Pick<CampaignDetail, 'campaign' | 'missions' | 'team' | 'activity'> {
  worldLab: TownLabSetting
  checks?: { text: string; ok?: boolean; passed?: boolean }[]
}

export function labView(view: LabSource) {
  const { activity, checks = [] } = view
  const campaign = withLists(view.campaign)
  const state = LAB_STATE[campaign.state] ?? 'resting'
  const running = campaign.missions.find(isRunning)
  const test = activity.findLast(item => item.kind === 'test')
  const stations = {
    conclusion: state === 'done',
    experiment: running,
    notebook: activity.some(({ kind }) => kind === 'note'),
    results: test ?? campaign.last_judge,
    hypothesis: campaign.bet?.text,
  }
  const busyState = (slug: string) => (slug === running?.member ? 'working' : 'waiting')
  const notes = activity
    .filter(({ kind, text }) => ['note', 'edit', 'read'].includes(kind) && !/lesson/i.test(text))
    .map(({ text }) => labText(text, 120))

  function missionOf(mission: CampaignMission) {
    const states = {
      running: isRunning(mission),
      kept: mission.outcome === 'kept',
      failed: hasFailed(mission),
    }
    const state = firstThatHolds(states)
    const objective = labText(view.missions.find(({ id }) => id === mission.id)?.objective, 120)
    return state ? { title: objective || labText(`${nameOf(mission.member)} mission`, 120), state } : []
  }

  return {
    name: labText(campaign.title, 80),
    goal: labText(campaign.title, 240),
    state,
    station: firstThatHolds(stations) ?? 'entry',
    team: view.team
      .slice(0, 8)
      .map(({ slug, role }) => ({
        name: labText(nameOf(slug), 40),
        role: labText(role, 60),
        state: state === 'working' ? busyState(slug) : 'idle',
      }))
      .filter(({ name }) => name),
    score: test ? { passed: test.pass, total: test.total } : null,
    checks: checks
      .slice(0, 12)
      .map(({ text, ok, passed }) => ({ text: labText(text, 120), passed: ok === true || passed === true }))
      .filter(({ text }) => text),
    notes: [...new Set(notes)].filter(Boolean).slice(-10),
    missions: campaign.missions.flatMap(missionOf).slice(-12),
    public: view.worldLab.public,
  }
}

const firstThatHolds = (rules: Record<string, unknown>) => Object.keys(rules).find(name => rules[name])

function fileNameIn(word: string): string {
  const [, before, path = '', after] = PATH_WORD.exec(word) ?? []
  const name = posix.basename(path.replaceAll('\\', '/'))
  return ['', '.', '..'].includes(name) ? '' : `${before}${name}${after}`
}

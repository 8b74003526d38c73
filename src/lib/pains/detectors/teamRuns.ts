import type { Fields } from '../../base/json/fields'
import { type Detector, FALLBACK_OWNER, OWNERS } from './detector'
import { countBy, counted } from './evidence'

const TEAM_RUN_OWNER = new Map<unknown, string>([
  ['not_logged_in', OWNERS.engine],
  ['setup', OWNERS.engine],
  ['timeout', FALLBACK_OWNER],
])

export const detectTeamRuns: Detector = ({ teamRuns: runs }) => {
  const bad = runs.filter(({ outcome }) => outcome && outcome !== 'landed')
  const classOf = ({ reason_class, outcome }: Fields) => String(reason_class || outcome)
  return [
    {
      id: 'team.runs_not_landing',
      title: 'Team runs that do not land',
      owner: TEAM_RUN_OWNER.get(countBy(bad, classOf)[0]?.[0]) ?? OWNERS.teamRuns,
      events: bad.length,
      opportunities: runs.length,
      impact: 0.5,
      basis: 'a spent run with no landed work',
      times: bad.map(({ atMs }) => atMs),
      evidence: {
        notLanded: bad.length,
        runs: runs.length,
        classes: counted(bad, classOf, 4),
        members: counted(bad, ({ member }) => String(member), 3),
      },
      guard: {
        name: 'runs that land',
        value: { runs: runs.length, landed: runs.length - bad.length },
        rule: 'landed count must not drop',
      },
      firstCheck:
        'Run `nuvro improve revisions` and the failing member logs under nuvro/team/<member>/logs/ for the top reason class.',
      source: 'nuvro/team/runs.jsonl',
    },
  ]
}

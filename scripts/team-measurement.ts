/**
 * In a project's folder:
 *
 *     team-measurement [--weeks <n>] [--json]
 *     team-measurement approve|revise|drop --card <id> --member <slug> --minutes <n> --checked-by <engine and model>
 *                      [--rework true|false] [--not-verified <text>]
 *
 * The first sums up runs and review decisions; the second records a decision.
 */
import { appendDecision } from '../src/lib/memberRuns/measurement/decisions'
import { readTeamReport, teamReportText } from '../src/lib/memberRuns/measurement/teamReport'
import { runScript } from './lib/runScript'

const text = { type: 'string' } as const
const options = {
  json: { type: 'boolean' },
  weeks: text,
  card: text,
  member: text,
  minutes: text,
  rework: text,
  'checked-by': text,
  'not-verified': text,
} as const

runScript({ options, allowPositionals: true }, async ({ values, positionals: [action] }) => {
  if (action) {
    const decision = await appendDecision(process.cwd(), {
      action,
      card_id: values.card,
      member: values.member,
      minutes_to_decide: values.minutes,
      rework: values.rework,
      checked_by: values['checked-by'],
      not_verified: values['not-verified'],
    })
    console.log(
      values.json ? JSON.stringify(decision, null, 2) : `Recorded: ${decision.action} ${decision.card_id}`,
    )
    return 0
  }
  const { weeks = '4' } = values
  if (!/^[1-9]\d{0,2}$/.test(weeks)) throw new Error('--weeks takes a whole number from 1 to 999.')
  const report = await readTeamReport(process.cwd(), { weeks: Number(weeks) })
  console.log(values.json ? JSON.stringify(report, null, 2) : teamReportText(report))
  return 0
})

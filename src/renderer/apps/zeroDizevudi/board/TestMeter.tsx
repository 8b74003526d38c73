import { scoreOf } from '../../../../lib/apps/zeroDizevudi/words'
import type { CampaignView } from '../../../../types'

const MOST_CELLS = 12

export function TestMeter({ campaign: { last_judge, answer, judge_runs } }: { campaign: CampaignView }) {
  if (last_judge?.passed) return <span data-passes="">Passes ✓</span>
  const score = scoreOf(answer.text)
  if (!score?.total) return <span>{last_judge || judge_runs > 0 ? 'Fails for now' : 'Not run yet'}</span>
  const cells = [...Array(Math.min(score.total, MOST_CELLS)).keys()]
  const lit = Math.round((score.pass / score.total) * cells.length)
  const checks = `${score.pass} of ${score.total} checks`
  return (
    <span className="apps-zero-meter" role="img" aria-label={`${checks} pass`}>
      <span>
        {cells.map(cell => (
          <i key={cell} data-lit={cell < lit || undefined} />
        ))}
      </span>
      {checks}
    </span>
  )
}

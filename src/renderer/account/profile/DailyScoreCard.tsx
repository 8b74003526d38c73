import type { OperatorMemberScorecard } from '../../../types'
import { Badge } from '../../settings'
import { Facts } from '../../ui/cards/Facts'
import { dailyScoreLabel, folderBaseName, formatCount, recommendedMoveText } from './operatorProfileCards'

export function DailyScoreCard({ score, folder }: { score: OperatorMemberScorecard; folder: string }) {
  const { project, date, generatedAt, bestMove, nextMove, stats } = score
  const lines = { 'Recommended move': recommendedMoveText(nextMove), 'Recent result': bestMove || 'None yet' }
  const counts = {
    'reviewed work': formatCount(stats.reviewedTasks),
    'with proof': formatCount(stats.prooffulReviews),
    commits: formatCount(stats.commits),
    'project goals': `${formatCount(stats.completedProjectGoals)}/${formatCount(stats.projectGoals)}`,
    'total goals': `${formatCount(stats.completedGoals)}/${formatCount(stats.totalGoals)}`,
  }
  return (
    <section className="account-card">
      <header>
        <h4>Today in {project || folderBaseName(folder) || 'this folder'}</h4>
        <Badge title={generatedAt}>{date || 'Today'}</Badge>
      </header>
      <p className="account-score">
        <strong>{score.score}</strong> {dailyScoreLabel(score)}
      </p>
      {Object.entries(lines).map(([label, text]) => (
        <p key={label} className="account-score-line" title={text}>
          <small>{label}</small> {text}
        </p>
      ))}
      <Facts facts={Object.entries(counts).map(([label, value]) => ({ label, value }))} />
    </section>
  )
}

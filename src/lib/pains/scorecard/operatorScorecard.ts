/** How much work a person has completed in a project today, with the evidence. Days are in UTC. */
import { basename, dirname, join, resolve } from 'node:path'
import type { OperatorMemberScorecard } from '../../../types'
import type { Git } from '../../base/process/git'
import { sum } from '../../base/statistics'
import { mkdir, writeFileAtomic } from '../../projects/ownFiles'
import { readAiContributions } from './aiContributions'
import { readCommits, readJournal, readReceipts } from './dayEvidence'
import { nextMoveFor, scoreFromSignals, scoreLabel } from './dayScore'
import { createGoalIngestion, type GoalIngestionNeeds } from './goals/goalIngestion'
import { isOperator, type Operator, readReviewedProofs, rewardOf } from './reviewedProofs'

export type Scorecards = ReturnType<typeof createScorecards>

export function createScorecards(needs: GoalIngestionNeeds & { git: Git }) {
  const { git, home, dataFolder, env, now = Date.now } = needs
  const { buildGoalIngestionSummary } = createGoalIngestion(needs)
  const toolStores = {
    telemetry: env.NUVRO_AI_TELEMETRY_PATH || join(dataFolder, 'telemetry.jsonl'),
    devin: env.NUVRO_DEVIN_SESSIONS_DB || join(home, '.local/share/devin/cli/sessions.db'),
  }

  async function buildOperatorScorecard(of: {
    workspaceRoot: string
    operator: Operator
  }): Promise<OperatorMemberScorecard> {
    const { operator } = of
    const folder = resolve(of.workspaceRoot)
    const generatedAt = new Date(now()).toISOString()
    const date = generatedAt.slice(0, 10)
    const [proofs, journal, receipts, commits, goalSummary, aiToolContributions] = await Promise.all([
      // Most projects have no ledger.
      readReviewedProofs(folder, date, operator).catch(() => []),
      readJournal(folder, date),
      readReceipts(folder, date),
      readCommits(git, folder, date),
      buildGoalIngestionSummary(folder),
      readAiContributions(folder, toolStores),
    ])
    const stats = {
      reviewedTasks: proofs.length,
      prooffulReviews: proofs.filter(({ proof }) => proof).length,
      agentLoopsAssisted: proofs.filter(({ claimedBy }) => claimedBy && !isOperator(operator, claimedBy))
        .length,
      commits: commits.length,
      receipts: receipts.length,
      journalLines: journal?.lines ?? 0,
      totalGoals: goalSummary.totals.total,
      completedGoals: goalSummary.totals.complete,
      projectGoals: goalSummary.project.total,
      completedProjectGoals: goalSummary.project.complete,
    }
    const score = scoreFromSignals(stats, sum(proofs.map(rewardOf)) / (proofs.length || 1))
    return {
      schema: 'nuvro.operator_scorecard.v1',
      generatedAt,
      workspaceRoot: folder,
      project: basename(folder),
      date,
      operator: identityOf(operator),
      role: operator.role || 'current operator',
      score,
      label: scoreLabel(score),
      stats,
      aiToolContributions,
      goalSummary,
      bestMove: proofs[0]?.title || commits[0]?.title || journal?.sample || '',
      nextMove: nextMoveFor({ stats }),
      evidence: [
        ...proofs.slice(0, 6),
        ...commits.slice(0, 3),
        ...(journal ? [journal] : []),
        ...receipts.slice(0, 3),
      ],
    }
  }

  return { buildOperatorScorecard, writeOperatorScorecard }
}

/** Replaces the person's earlier card in the project, and returns its path. */
async function writeOperatorScorecard(card: OperatorMemberScorecard, folder: string): Promise<string> {
  const name = (card.operator?.username || card.operator?.userId || '').replace(/[/\\]/g, '-')
  const user = /^\.{0,2}$/.test(name) ? 'operator' : name
  const path = join(folder, '.nuvro/state/operator-scorecards', `${user}.${card.project}.json`)
  await mkdir(dirname(path), { recursive: true })
  await writeFileAtomic(path, JSON.stringify(card, null, 2), { replaceLink: true })
  return path
}

const identityOf = ({
  userId = '',
  memberId,
  email = '',
  username = '',
  displayName,
  accountName,
}: Operator) => ({
  userId,
  memberId: memberId || (userId && `user:${userId}`),
  email,
  username,
  displayName: displayName || accountName || username || email || 'Current operator',
})

/**
 * Counts the goals that the person has set in Codex and Claude Code on this computer, and reports unreadable sources.
 */
import { join } from 'node:path'
import type { OperatorMemberScorecard } from '../../../../types'
import { createSharedResultCache } from '../../../backend/sharedResultCache'
import { sameFolderAs } from '../sameFolder'
import { readClaudeGoals } from './claudeGoals'
import { readCodexGoals } from './codexGoals'
import { addCounts, providerStats } from './goalCounts'
import { loadTranscriptCache, type TranscriptCache } from './transcriptCache'

export type GoalSummary = NonNullable<OperatorMemberScorecard['goalSummary']>

export interface GoalIngestionNeeds {
  home: string
  dataFolder: string
  env: NodeJS.ProcessEnv
  now?: () => number
}

export function createGoalIngestion({ home, dataFolder, env, now = Date.now }: GoalIngestionNeeds) {
  const statePath = env.CODEX_STATE_DB || join(home, '.codex/state_5.sqlite')
  const cachePath = env.NUVRO_GOAL_INGESTION_CACHE || join(dataFolder, 'goal-ingestion-cache.json')
  const summaries = createSharedResultCache<GoalSummary>({ ttlMs: 60_000, now })
  let transcripts: Promise<TranscriptCache> | undefined

  async function summarize(workspaceRoot: string): Promise<GoalSummary> {
    transcripts ??= loadTranscriptCache(cachePath)
    const [inCodex, inClaude] = await Promise.all([
      readCodexGoals(statePath),
      transcripts.then(cache => readClaudeGoals(join(home, '.claude/projects'), cache)),
    ])
    const isProjectFolder = sameFolderAs(workspaceRoot)
    const codex = await providerStats('codex', inCodex, isProjectFolder)
    const claude = await providerStats('claude', inClaude, isProjectFolder)
    return {
      schema: 'nuvro.goal_ingestion_summary.v1',
      generatedAt: new Date(now()).toISOString(),
      workspaceRoot,
      totals: addCounts(codex, claude),
      project: addCounts(codex.project, claude.project),
      providers: { codex, claude },
    }
  }

  return {
    buildGoalIngestionSummary: (workspaceRoot: string) =>
      summaries.get(workspaceRoot, () => summarize(workspaceRoot)),
  }
}

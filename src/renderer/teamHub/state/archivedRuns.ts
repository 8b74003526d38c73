/** Finished runs that the person has cleared from the hub, by project id. */
import { hasText, listOf, recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { windowStorage } from '../../windowStorage'

const KEY = 'tarquen:archived-orchestrator-runs:v1'
const RUNS_KEPT = 200

export function readArchivedOrchestratorRuns(storage = windowStorage): Record<string, string[]> {
  const scopes = Object.entries(recordOf(jsonOf(storage.read(KEY) ?? ''))).map(
    ([scope, ids]) => [scope, [...new Set(listOf(ids).filter(hasText))].slice(-RUNS_KEPT)] as const,
  )
  return Object.fromEntries(scopes.filter(([scope, ids]) => scope && ids.length > 0))
}

/** Answers all cleared runs of the project. */
export function archiveOrchestratorRun(projectId: string, runId: string): string[] {
  const archive = readArchivedOrchestratorRuns()
  const ids = [...(archive[projectId] ?? []), runId]
  windowStorage.write(KEY, JSON.stringify({ ...archive, [projectId]: ids }))
  return ids
}

/** Finds and names the runs of members in this application. */
import { randomInt } from 'node:crypto'
import { resolve } from 'node:path'

export interface FoundRun<Run> {
  runId: string
  run: Run
}

/** The member's run in `activeMemberLoops` or `activeMemberOperates`. With an id, only that run counts. */
export function memberRunIn<Run extends { projectPath: string; slug: string }>(
  runs: ReadonlyMap<string, Run>,
  root: string,
  slug: string,
  wantedId = '',
): FoundRun<Run> | null {
  for (const [runId, run] of runs) {
    const isTheirs = run.slug === slug && resolve(run.projectPath) === resolve(root)
    if (isTheirs && (!wantedId || runId === wantedId)) return { runId, run }
  }
  return null
}

export const newMemberRunId = (kind: 'member' | 'operate', slug: string, now = Date.now()): string =>
  `${kind}_${slug}_${now}_${randomInt(36 ** 5, 36 ** 6).toString(36)}`

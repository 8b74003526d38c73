/** How many of each teammate's runs of the last week were worth it. */
import { useEffect, useState } from 'react'
import { DAY_MS } from '../../../lib/base/durations'
import { recordOf, textOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { pluralize } from '../../../lib/base/text/pluralize'
import { useWorkbench } from '../../frame'
import { startPolling } from '../../ui'

const COUNTED_MS = 7 * DAY_MS
const POLL_MS = 60_000

export interface UsefulRuns {
  useful: number
  total: number
}

type Counts = ReadonlyMap<string, UsefulRuns>

export function usefulRunCounts(text: string, now: number): Counts {
  const counts = new Map<string, UsefulRuns>()
  for (const line of text.split('\n')) {
    const { member, useful, at } = recordOf(jsonOf(line))
    const slug = textOf(member)
    if (!slug || typeof useful !== 'boolean' || !(now - Date.parse(textOf(at)) <= COUNTED_MS)) continue
    const known = counts.get(slug) ?? { useful: 0, total: 0 }
    counts.set(slug, { useful: known.useful + Number(useful), total: known.total + 1 })
  }
  return counts
}

/** A file that can't be read, or only in part, leaves the counts as they were. Returns what ends the watch. */
export function watchUsefulRunCounts(
  projectPath: string,
  readFile: (path: string) => Promise<{ content?: string; truncated?: boolean }>,
  onCounts: (counts: Counts) => void,
  poll = startPolling,
): () => void {
  let isWatching = true
  async function read(): Promise<void> {
    const file = await readFile(`${projectPath}/nuvro/team/runs.jsonl`).catch(() => undefined)
    if (isWatching && typeof file?.content === 'string' && !file.truncated)
      onCounts(usefulRunCounts(file.content, Date.now()))
  }
  void read()
  const stopPolling = poll(read, POLL_MS)
  return () => {
    isWatching = false
    stopPolling()
  }
}

export function useUsefulRunCounts(projectPath: string | undefined): Counts | undefined {
  const { bridge } = useWorkbench()
  const [read, setRead] = useState<{ projectPath: string; counts: Counts }>()
  useEffect(() => {
    if (projectPath)
      return watchUsefulRunCounts(projectPath, bridge.readFile, counts => setRead({ projectPath, counts }))
  }, [bridge, projectPath])
  return read?.projectPath === projectPath ? read?.counts : undefined
}

export const usefulRunsLine = (runs: UsefulRuns | undefined): string =>
  runs ? `${runs.useful} of ${pluralize(runs.total, 'run')} useful this week` : ''

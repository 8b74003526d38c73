/** Which processes run under which. */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** The children of each parent. */
export type ProcessTable = ReadonlyMap<number, readonly number[]>

/** Null where the system won't tell. */
export async function readProcessTable(): Promise<ProcessTable | null> {
  const limits = { timeout: 5000, maxBuffer: 8 * 1024 * 1024 }
  // Some systems take all that follows the first "=" for that column's heading.
  const args = ['-A', '-o', 'pid=', '-o', 'ppid=', '-o', 'stat=']
  const list = await promisify(execFile)('ps', args, limits).catch(() => undefined)
  const table = new Map<number, number[]>()
  for (const [, pid, parent] of list?.stdout.matchAll(/^\s*(\d+)\s+(\d+)\s+[^Z\s]/gm) ?? []) {
    const children = table.get(Number(parent)) ?? []
    children.push(Number(pid))
    table.set(Number(parent), children)
  }
  return table.size > 0 ? table : null
}

export function descendantPids(root: number, table: ProcessTable): Set<number> {
  const found = new Set([root])
  // Grows while it is walked.
  for (const pid of found) for (const child of table.get(pid) ?? []) found.add(child)
  found.delete(root)
  return found
}

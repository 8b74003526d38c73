import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** The processes that a process has started, and those that they have; none when the system won't tell. */
export async function processesBelow(root: number): Promise<number[]> {
  const list = await promisify(execFile)('ps', ['-A', '-o', 'pid=,ppid=']).catch(() => ({ stdout: '' }))
  const rows = list.stdout
    .trim()
    .split('\n')
    .map(row => row.trim().split(/\s+/).map(Number))
  // Grows while it is walked.
  const tree = [root]
  for (const parent of tree) {
    for (const [pid, ppid] of rows) if (ppid === parent) tree.push(pid!)
  }
  return tree.slice(1)
}

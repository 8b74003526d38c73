import { descendantPids, readProcessTable } from '../../../base/process/processTable'
import { sendSignal } from '../../../base/process/sendSignal'

/**
 * Kills a process and all its descendants with their process groups, as the fleet's engines have groups of their own.
 */
export async function terminateTree(pid: unknown): Promise<void> {
  if (typeof pid !== 'number' || !Number.isInteger(pid) || pid < 2 || pid === process.pid) return
  const tree = [pid, ...descendantPids(pid, (await readProcessTable()) ?? new Map())]
  for (const member of tree.reverse()) if (!sendSignal(-member, 'SIGKILL')) sendSignal(member, 'SIGKILL')
}

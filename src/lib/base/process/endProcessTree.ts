/**
 * Ends a program with everything that it has started. Coding engines run tools of their own, each in a group of its
 * own, and neither they nor their tools need listen when they are told to end.
 */
import { execFile } from 'node:child_process'
import { setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'

const LOOK_AGAIN_MS = 50

/** Settles when all of them have ended or been killed. `leader` leads a process group. */
export async function endProcessTree(leader: number, graceMs: number): Promise<void> {
  // Before anything ends: once a program has gone, nobody can say any more what it started.
  let tree = await treeOf([leader])
  sendSignal(-leader, 'SIGTERM')
  for (const pid of tree) sendSignal(pid, 'SIGTERM')

  const forceAt = Date.now() + graceMs
  while (tree.length > 0 && Date.now() < forceAt) {
    await pause(LOOK_AGAIN_MS)
    tree = await treeOf(tree)
  }
  for (const pid of tree) sendSignal(pid, 'SIGKILL')
}

/** Those of the known processes that still run, with their groups and all that they have started. */
async function treeOf(known: readonly number[]): Promise<number[]> {
  const all = await runningProcesses()
  if (!all) return known.filter(pid => sendSignal(pid, 0))
  const tree = all.filter(({ pid, group }) => known.includes(pid) || known.includes(group))
  // Grows while it is walked.
  for (const { pid } of tree) {
    tree.push(...all.filter(child => child.parent === pid && !tree.includes(child)))
  }
  return tree.map(({ pid }) => pid)
}

/** Undefined where the system won't tell. */
async function runningProcesses() {
  const list = await promisify(execFile)('ps', ['-A', '-o', 'pid=,ppid=,pgid=,stat=']).catch(() => undefined)
  return list?.stdout
    .trim()
    .split('\n')
    .map(line => line.trim().split(/\s+/))
    .filter(([, , , state]) => !state?.startsWith('Z'))
    .map(([pid, parent, group]) => ({ pid: Number(pid), parent: Number(parent), group: Number(group) }))
}

/** Whether there was anybody to receive it. A negative id names a group. */
export function sendSignal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(pid, name)
  } catch {
    return false
  }
}

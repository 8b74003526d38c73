/**
 * When linked projects sync by themselves: once the person has stopped editing, and at long intervals. Only the
 * person's own edits wake a sleeping cloud computer. Failures are retried at growing intervals, then left to the
 * person.
 */
import type { CloudFolderSyncResult } from '../../../types'
import { MINUTE_MS } from '../../base/durations'

export interface LinkedProject {
  id: string
  root: string
  computerId: string
  remoteDir: string
}

export interface CloudFolderAutoNeeds {
  listLinked(): Promise<LinkedProject[]>
  hasChanges(project: LinkedProject): Promise<boolean>
  isAwake(project: LinkedProject): Promise<boolean>
  syncProject(project: LinkedProject): Promise<CloudFolderSyncResult>
  /** Returns the function that ends the watch. */
  watch(root: string, onChange: () => void): () => void
}

interface Entry {
  project: LinkedProject
  close(): void
  timer?: NodeJS.Timeout
  running: boolean
  /** Another run was requested during this one. */
  again: boolean
  failures: number
  /** On the monotonic clock. */
  notBefore: number
  /** True until a manual sync has succeeded. */
  halted: boolean
}

const QUIET_MS = 15_000
const TICK_MS = 10 * MINUTE_MS
const START_DELAY_MS = 20_000
const BACKOFF_BASE_MS = 30_000
const MAX_BACKOFF_MS = 15 * MINUTE_MS
const MAX_FAILURES = 6
const UNTROUBLED = { failures: 0, notBefore: 0, halted: false }

export function createCloudFolderAuto(needs: CloudFolderAutoNeeds) {
  const entries = new Map<string, Entry>()
  let timers: NodeJS.Timeout[] = []
  let isStopped = true

  async function start() {
    isStopped = false
    timers = [
      setTimeout(tick, START_DELAY_MS).unref(),
      setInterval(() => refresh().then(tick), TICK_MS).unref(),
    ]
    await refresh()
  }

  function stop() {
    isStopped = true
    timers.forEach(clearTimeout)
    entries.forEach(drop)
  }

  /** Follows the project list. An unreadable one changes nothing. */
  async function refresh() {
    const linked = isStopped ? null : await needs.listLinked().catch(() => null)
    if (!linked || isStopped) return
    for (const entry of entries.values())
      if (!linked.some(({ id, root }) => id === entry.project.id && root === entry.project.root)) drop(entry)
    for (const project of linked) (entries.get(project.id) ?? add(project)).project = project
  }

  function resume(projectId: string) {
    Object.assign(entries.get(projectId) ?? {}, UNTROUBLED)
  }

  return { start, stop, refresh, resume }

  function add(project: LinkedProject): Entry {
    const close = needs.watch(project.root, () => schedule(entry, QUIET_MS))
    const entry: Entry = { project, close, running: false, again: false, ...UNTROUBLED }
    entries.set(project.id, entry)
    return entry
  }

  function drop(entry: Entry) {
    entry.close()
    clearTimeout(entry.timer)
    entries.delete(entry.project.id)
  }

  function isActive(entry: Entry): boolean {
    return !entry.halted && entries.get(entry.project.id) === entry
  }

  function tick() {
    for (const entry of entries.values()) void fire(entry, 'tick')
  }

  function schedule(entry: Entry, delay: number) {
    if (!isActive(entry)) return
    clearTimeout(entry.timer)
    entry.timer = setTimeout(
      () => fire(entry, 'edit'),
      Math.max(delay, entry.notBefore - performance.now()),
    ).unref()
  }

  async function fire(entry: Entry, mode: 'edit' | 'tick') {
    if (!isActive(entry)) return
    if (entry.running) entry.again = true
    else if (entry.notBefore > performance.now()) schedule(entry, 0)
    else {
      entry.running = true
      await syncIfDue(entry, mode).catch(() => backOff(entry))
      entry.running = false
      if (entry.again) schedule(entry, QUIET_MS)
      entry.again = false
    }
  }

  async function syncIfDue(entry: Entry, mode: 'edit' | 'tick') {
    const { project } = entry
    const isDue = (await needs.hasChanges(project)) || (mode === 'tick' && (await needs.isAwake(project)))
    if (!isDue || !isActive(entry)) return
    const { ok, needsComputer, needsConfirm } = await needs.syncProject(project)
    if (ok) Object.assign(entry, UNTROUBLED)
    else if (needsComputer || needsConfirm) entry.halted = true
    else backOff(entry)
  }

  function backOff(entry: Entry) {
    entry.notBefore = performance.now() + Math.min(MAX_BACKOFF_MS, BACKOFF_BASE_MS * 2 ** entry.failures)
    entry.halted = ++entry.failures >= MAX_FAILURES
    entry.again = true
  }
}

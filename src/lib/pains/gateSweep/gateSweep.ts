/**
 * Runs the unit gates of the application's own source on a temporary copy of `origin/main`: all of them once a day, and
 * single ones after their fix has merged. The checkout's `scripts/gate-sweep` lists them.
 */
import { mkdir, mkdtemp, rm, symlink } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { MINUTE_MS } from '../../base/durations'
import { appendJsonLines, readJsonLinesFile } from '../../base/files/jsonLinesFile'
import { type Holder, holderHasDied, withLock } from '../../base/files/lock'
import { numberOf, textOf } from '../../base/json/fields'
import { unique } from '../../base/lists'
import type { AgentPathEnv } from '../../base/process/agentPathEnv'
import type { ProcessCapture, RunProcessCapture } from '../../base/process/runProcessCapture'
import { escapeRegExp } from '../../base/text/escapeRegExp'
import { localDayKey } from '../../base/text/localDay'
import { painFiles } from '../painFiles'
import { checkRow, checkRowsOf, parseSweep, SCRIPT_EXTENSION, type SweepReceipt, sweepRow } from './gateRows'

const SWEEP_TIMEOUT_MS = 120 * MINUTE_MS
const CHECK_TIMEOUT_MS = 10 * MINUTE_MS
const GATE_TIMEOUT_MS = MINUTE_MS
const LOCK_STALE_MS = 130 * MINUTE_MS
const TAIL_BYTES = 256 * 1024
/** Only the end of a longer output is kept, which contains the receipt. */
const MAX_OUTPUT = 4 * 2 ** 20
const FOLDER_PREFIX = 'tarquen-gates-'

export interface GateSweepNeeds {
  dataFolder: string
  resolveTeamRoot: () => Promise<string | null>
  agentPathEnv: AgentPathEnv
  runProcessCapture: RunProcessCapture
  now?: () => number
}

interface Skipped {
  skipped: string
}

interface GateRun<Outcome> {
  name: 'sweep' | 'check'
  args: string[]
  timeoutMs: number
  /** Saves the row before the lock is released. */
  keep(receipt: SweepReceipt, head: string): Promise<Outcome>
}

export type GateSweep = ReturnType<typeof createGateSweep>

export function createGateSweep(needs: GateSweepNeeds) {
  const { resolveTeamRoot, agentPathEnv, runProcessCapture, now = Date.now } = needs
  const files = painFiles(needs.dataFolder)

  /** Null if today's sweep was done. A skipped one isn't recorded. */
  async function maybeSweep() {
    const last = await lastSweepMs()
    if (last && localDayKey(last) === localDayKey(now())) return null
    return runGates({
      name: 'sweep',
      args: [],
      timeoutMs: SWEEP_TIMEOUT_MS,
      async keep(receipt, head) {
        const row = sweepRow(receipt, head, now())
        await appendJsonLines(files.sweeps, [row])
        return { total: row.total, ok: row.ok, notOk: row.notOk.length, head }
      },
    })
  }

  /** Null if none of the files is a gate. */
  async function checkGates(tests: string[]) {
    const wanted = unique(tests).filter(
      file => /^scripts\/test-[^/]+$/.test(file) && SCRIPT_EXTENSION.test(file),
    )
    if (wanted.length === 0) return null
    return runGates({
      name: 'check',
      args: ['--include', `^(${wanted.map(escapeRegExp).join('|')})$`],
      timeoutMs: CHECK_TIMEOUT_MS,
      async keep(receipt, head) {
        const row = checkRow(wanted, receipt, head, now())
        await appendJsonLines(files.checks, [row])
        return row
      },
    })
  }

  async function lastSweepMs(): Promise<number> {
    const rows = await readJsonLinesFile(files.sweeps, { tailBytes: TAIL_BYTES }).catch(() => [])
    return rows.map(({ ts }) => numberOf(ts)).findLast(ts => ts !== null) ?? 0
  }

  async function lastCheckMs(file: string): Promise<number> {
    const rows = checkRowsOf(await readJsonLinesFile(files.checks).catch(() => []))
    return rows.findLast(({ results }) => results.some(result => result.file === file))?.ts ?? 0
  }

  async function runGates<Outcome>(gates: GateRun<Outcome>): Promise<Outcome | Skipped> {
    const root = await resolveTeamRoot()
    if (!root) return { skipped: 'no team checkout found' }

    // A quit during a sweep leaves its copy behind, whose path is in the lock.
    let abandoned = ''
    function isStale(holder: Holder) {
      const hasDied = holderHasDied(holder)
      abandoned = hasDied ? textOf(holder.record?.folder) : ''
      return hasDied || holder.ageMs > LOCK_STALE_MS
    }

    const held = await withLock(files.sweepLock, { isStale }, async lock => {
      if (isSweepFolder(abandoned)) await discard(root, abandoned)
      const folder = await mkdtemp(join(tmpdir(), FOLDER_PREFIX))
      try {
        await lock.renew({ pid: process.pid, folder })
        return await runOnMain(root, folder, gates)
      } finally {
        await discard(root, folder)
      }
    })
    return held.acquired ? held.value : { skipped: 'another app instance is sweeping' }
  }

  async function runOnMain<Outcome>(root: string, folder: string, gates: GateRun<Outcome>) {
    const [copy, home] = [join(folder, 'main'), join(folder, 'home')]
    await mkdir(home)
    // Offline, this uses the last fetched main.
    await run(root, 'git', ['fetch', '-q', 'origin', 'main'], { timeoutMs: 2 * MINUTE_MS })
    const added = await run(root, 'git', ['worktree', 'add', '-q', '--detach', copy, 'origin/main'])
    if (!added.ok) return { skipped: 'could not check out origin/main' }
    // If this fails, the tests that need packages fail and say so.
    await symlink(join(root, 'node_modules'), join(copy, 'node_modules')).catch(() => {})
    const head = (await run(copy, 'git', ['rev-parse', 'HEAD'])).stdout.trim()

    // With a separate home folder, the tests can't write into the telemetry in which pains are found.
    const { ELECTRON_RUN_AS_NODE: _, ...inherited } = agentPathEnv()
    const env = { ...inherited, HOME: home, CI: '1' }
    const script = [
      'node',
      'scripts/gate-sweep',
      '--json',
      '--timeout-ms',
      `${GATE_TIMEOUT_MS}`,
      ...gates.args,
    ]
    const ran = await run(copy, 'nice', ['-n', '15', ...script], { env, timeoutMs: gates.timeoutMs })
    const receipt = parseSweep(ran.stdout)
    if (!receipt) return { skipped: `the ${gates.name} printed no receipt (exit ${exitCodeOf(ran)})` }
    return gates.keep(receipt, head)
  }

  /** Neither git nor `rm` follows the link to the packages. The system clears away what is left. */
  async function discard(root: string, folder: string) {
    await run(root, 'git', ['worktree', 'remove', '--force', join(folder, 'main')])
    await rm(folder, { recursive: true, force: true }).catch(() => {})
  }

  /** A tied process, so that a time limit or a quit also ends everything that a test has started. */
  const run = (cwd: string, command: string, args: string[], options = {}) =>
    runProcessCapture(command, args, {
      cwd,
      timeoutMs: 5 * MINUTE_MS,
      forceKillAfterMs: 1,
      maxOutput: MAX_OUTPUT,
      isTied: true,
      ...options,
    })

  return { maybeSweep, checkGates, lastCheckMs }
}

const isSweepFolder = (path: string) => dirname(path) === tmpdir() && basename(path).startsWith(FOLDER_PREFIX)

/** Null if it was killed, -1 if it didn't start. */
const exitCodeOf = ({ status, signal, timedOut }: ProcessCapture) =>
  timedOut || signal ? null : (status ?? -1)

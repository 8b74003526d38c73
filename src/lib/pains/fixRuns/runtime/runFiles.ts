/** The job files of all runs, with their stop files. None is ever deleted. */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { NativeProblemRun } from '../../../../types'
import { createKeyedQueue } from '../../../base/async/keyedQueue'
import { writeFileAtomic } from '../../../base/files/writeFileAtomic'
import { isAnotherProcess, isPidAlive, processCommandLine } from '../../../base/process/processIdentity'
import { type Progress, publicRun, type RunRecord, stopFileOf } from '../job'
import { hasEnded, isStage } from '../stages'
import { terminateTree } from './terminateTree'

export type RunFiles = ReturnType<typeof createRunFiles>

export function createRunFiles(stateDir: string, emit: (run: NativeProblemRun) => void) {
  const inTurn = createKeyedQueue()
  const jobFileOf = ({ runId }: RunRecord) => join(stateDir, `${runId}.json`)

  /** Changes and saves of a run happen in call order. Once it has ended, it never changes. */
  const save = (run: RunRecord, change?: () => Progress): Promise<void> =>
    inTurn(run.runId, async () => {
      if (change && hasEnded(run)) return
      Object.assign(run, change?.())
      // Always later than before, as windows order updates by this.
      run.updatedAt = new Date(Math.max(Date.now(), Date.parse(run.updatedAt ?? '') + 1 || 0)).toISOString()
      const copy = { ...run }
      await mkdir(stateDir, { recursive: true })
      await writeFileAtomic(jobFileOf(run), JSON.stringify(copy, null, 2), { mode: 0o600 })
      announce(copy)
    })

  function announce(run: RunRecord): void {
    try {
      emit(publicRun(run))
    } catch {
      // A window that misses this reads the list.
    }
  }

  const block = (run: RunRecord, message: string) => save(run, () => ({ stage: 'blocked', message }))

  const askToStop = (run: RunRecord, reason: 'operator stopped' | 'timeout' | 'restart') =>
    writeFile(stopFileOf(jobFileOf(run)), reason)

  /**
   * Reads all saved runs. None is resumed: if its copy of the application is gone, it is blocked, and its worker killed
   * if still running.
   */
  async function recover(workerPath: string): Promise<RunRecord[]> {
    await mkdir(stateDir, { recursive: true })
    const runs: RunRecord[] = []
    for (const name of await readdir(stateDir))
      if (/^problem-[\da-f-]+\.json$/.test(name))
        runs.push(await recoverOne(basename(name, '.json'), workerPath))
    return runs
  }

  const recoverOne = (runId: string, workerPath: string): Promise<RunRecord> =>
    readOrBlock(`${runId}.json`, workerPath).catch(() => damagedRun(runId))

  async function readOrBlock(name: string, workerPath: string): Promise<RunRecord> {
    const run: RunRecord = JSON.parse(await readFile(join(stateDir, name), 'utf8'))
    // The id becomes part of a path, so it must match the file's name.
    if (`${run.runId}.json` !== name || !isStage(run.stage)) throw new Error(`${name} is no run.`)
    if (hasEnded(run) || (await isWorkedOnElsewhere(run))) return run
    await askToStop(run, 'restart')
    // Another program may have this id by now.
    const command = run.pid ? await processCommandLine(run.pid) : null
    if (command?.includes(workerPath) && command.includes(jobFileOf(run))) await terminateTree(run.pid)
    run.pid = undefined
    // While landing, the work may be on main already, and no copy is kept.
    const place = run.stage === 'landing' ? 'main' : 'the retained work'
    await block(run, `Interrupted when Nuvro restarted. Check ${place} before retrying.`)
    return run
  }

  return { jobFileOf, save, announce, block, askToStop, recover, recoverOne }
}

/** Whether another running copy of the application works on it. */
async function isWorkedOnElsewhere({ ownerPid, ownerStart }: RunRecord): Promise<boolean> {
  if (ownerPid === process.pid || !isPidAlive(ownerPid)) return false
  return !ownerStart || !(await isAnotherProcess(ownerPid, ownerStart))
}

const damagedRun = (runId: string): RunRecord => ({
  runId,
  sourceThreadId: '',
  projectPath: '',
  problem: 'A saved fix record could not be read.',
  stage: 'blocked',
  message: 'A saved fix record is damaged. No work was started from it.',
  updatedAt: new Date().toISOString(),
  target: 'project',
  cliRoot: '',
})

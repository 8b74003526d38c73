/** Reads a builder's checkout only through a program of our own in the fleet's sandbox: no writes, no network. */
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Machine } from '../../../base/machine'
import type { FinishedRun, Fleet } from '../fleet'

export interface Sandbox {
  fleet: Pick<Fleet, 'reviewOnlyEngineEnvironment' | 'runInReapedProcessGroup'>
  machine: Pick<Machine, 'platform'>
}

export interface SealedReader {
  name: string
  /** The complete program, which can import nothing of ours. */
  source: string
  maxBytes: number
  /** The error on other systems than a Mac, and if the fleet offers no complete sandbox. */
  withoutSandbox: string
  withoutBoundary: string
}

export function runSealedReader(
  { fleet, machine }: Sandbox,
  reader: SealedReader,
  cwd: string,
  args: string[],
): FinishedRun {
  if (machine.platform !== 'darwin') throw new Error(reader.withoutSandbox)
  const env = fleet.reviewOnlyEngineEnvironment(cwd, { writable: false, network: false })
  const {
    NUVRO_ONE_LAP_SANDBOX_PROFILE: profile,
    NUVRO_ONE_LAP_LIFECYCLE_WRAPPER: wrapper,
    NUVRO_ONE_LAP_RUNTIME_DIR: runtimeFolder,
    NUVRO_ONE_LAP_CONTROL_DIR: controlFolder,
  } = env
  try {
    if (!profile || !wrapper || !runtimeFolder || !controlFolder) throw new Error(reader.withoutBoundary)
    const program = join(runtimeFolder, `${reader.name}.mjs`)
    writeFileSync(program, reader.source, { mode: 0o600 })
    return fleet.runInReapedProcessGroup(
      '/usr/bin/sandbox-exec',
      ['-p', profile, wrapper, process.execPath, program, ...args],
      { cwd, env, encoding: 'utf8', timeout: 60_000, maxBuffer: reader.maxBytes },
      controlFolder,
      env.NUVRO_ONE_LAP_STATUS_FILE,
    )
  } finally {
    for (const folder of [runtimeFolder, controlFolder])
      if (folder) rmSync(folder, { recursive: true, force: true })
  }
}

/**
 * The player is ready only if the helper starts from its files, offline. Once the weights have been loaded, a proof
 * file records that for exactly these files, and later a light probe is enough.
 */

import { readTextOrEmpty } from '../../base/files/fileProbes'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { type Installation, probePlan } from '../helper/launchPlans'
import { fingerprintOf } from './fingerprint'
import { modelOnDisk } from './modelCache'
import { cancelledFailure, type RunStep, SetupFailure, type SetupLimits, setupFailureOf } from './runStep'
import { homeRuntimePaths, runtimeState } from './runtimeFolder'

/** The parts that a setup must install. */
export interface Needs {
  runtime: boolean
  model: boolean
  refresh?: boolean
  /** Why the probe failed. */
  failure?: SetupFailure
}

export interface ReadinessNeeds {
  installation: Installation
  limits: SetupLimits
  runStep: RunStep
  stopWarm: () => unknown
}

export type Readiness = ReturnType<typeof createReadiness>

export function createReadiness({ installation, limits, runStep, stopWarm }: ReadinessNeeds) {
  const { runtimeDir, lockPath } = installation
  const { proof } = homeRuntimePaths(runtimeDir)
  /** Shared by all callers as long as the files match `probedFiles`. */
  let cachedProbe: Promise<SetupFailure | undefined> | undefined
  let probedFiles: string | undefined
  let runningProbe: AbortController | undefined

  const fingerprint = () => fingerprintOf(installation).catch(() => undefined)
  const writeProof = (files: string) => writeFileAtomic(proof, `${files}\n`)
  const isProofOf = async (files?: string) => (await readTextOrEmpty(proof)).trim() === files

  async function probe(load: boolean, signal: AbortSignal, venv?: string): Promise<void> {
    let isReady = false
    await runStep(probePlan(installation, load, venv), {
      signal,
      limitMs: load ? limits.loadMs : limits.probeMs,
      onEvent({ type }) {
        isReady ||= type === 'ready'
      },
    }).catch((failure: SetupFailure) => {
      throw failure.reason === 'failed'
        ? new SetupFailure('load-check', failure.message, failure.part)
        : failure
    })
    if (!isReady) throw new SetupFailure('load-check', 'probe gave no answer')
  }

  async function probeFiles(files: string): Promise<undefined> {
    runningProbe = new AbortController()
    const { signal } = runningProbe
    const load = !(await isProofOf(files))
    await probe(load, signal)
    // Without a proof file, the next start only checks again.
    if (load && (await fingerprint()) === files) await writeProof(files).catch(() => {})
  }

  function forget(): void {
    cachedProbe = probedFiles = undefined
  }

  async function needs(): Promise<Needs> {
    const [state, hasModel] = await Promise.all([
      runtimeState(runtimeDir, lockPath),
      modelOnDisk(installation),
    ])
    if (state === 'missing' || !hasModel) return { runtime: state !== 'ready', model: !hasModel }
    const isStale = state === 'stale'

    const files = await fingerprint()
    if (!files || (probedFiles && files !== probedFiles)) {
      forget()
      // The warm helper was started from other files.
      stopWarm()
    }
    if (!files) return { runtime: isStale, model: true }
    probedFiles = files
    cachedProbe ??= probeFiles(files).catch(setupFailureOf)
    const failure = await cachedProbe

    const haveChanged = (await fingerprint()) !== files
    if (haveChanged || failure?.reason === 'cancelled') cachedProbe = undefined
    if (haveChanged) return { runtime: false, model: true }
    if (!failure) return { runtime: false, model: false, refresh: isStale }
    const model = failure.part === 'model'
    return { runtime: isStale || !model, model, failure }
  }

  return {
    needs,
    forget,
    /** The next check probes again, even the same files. */
    forgetProbe(): void {
      cachedProbe = undefined
    },
    proven: async (): Promise<boolean> => isProofOf(await fingerprint()),
    stopProbe: () => runningProbe?.abort(cancelledFailure()),

    /** Loads the weights and generates one token. */
    loadCheck: (signal: AbortSignal, venv?: string) => probe(true, signal, venv),

    /** Called after a successful load check, so that the next question needs no probe. */
    async keepProof(): Promise<void> {
      const files = await fingerprintOf(installation)
      await writeProof(files)
      probedFiles = files
      cachedProbe = Promise.resolve(undefined)
    },
  }
}

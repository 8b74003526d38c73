/** The model on this Mac: whether it is set up, its setup, and requests to it. Knows nothing of chats or windows. */
import { dirname, join } from 'node:path'
import type { HomePlayerStatus } from '../../types'
import type { Machine } from '../base/machine'
import { spawnTied } from '../base/process/tiedChild'
import { createAnswers } from './helper/answers'
import { createChecks } from './helper/checks'
import { type Installation, type Launch, launchPlansOf } from './helper/launchPlans'
import type { ModelMessage } from './helper/protocol'
import { createWarmHelper, HOME_WARM_IDLE_MS } from './helper/warmHelper'
import { HELPER_MISSING, HOME_PLAYER_MODEL } from './identity'
import { createRuntimeBuild } from './setup/buildRuntime'
import { isAppleSilicon } from './setup/localModelCatalog'
import { createReadiness } from './setup/readiness'
import { createStepRunner, HOME_SETUP_LIMITS, type SetupLimits } from './setup/runStep'
import { createSetup } from './setup/setup'
import { createSetupJob } from './setup/setupJob'

export interface HomePlayerOptions extends Partial<Installation> {
  machine: Pick<Machine, 'platform' | 'arch'>
  uvBin?: string
  /** Downloads `uv` and returns its path. */
  ensureUv?: () => Promise<string>
  /** Starts every child. */
  spawnFn?: typeof spawnTied
  /** Called for every change of a setup, and for a `recheck`. */
  onStatus?: (status: HomePlayerStatus) => void
  /** The warm helper stops after this time without a request. 0 means never. */
  idleMs?: number
  primeMessages?: () => Promise<ModelMessage[]>
  limits?: Partial<SetupLimits>
  now?: () => number
}

export type HomePlayer = ReturnType<typeof createHomePlayer>

export function createHomePlayer({
  machine,
  runtimeDir = '',
  scriptPath = '',
  lockPath = scriptPath && join(dirname(scriptPath), 'requirements.lock'),
  model = HOME_PLAYER_MODEL,
  revision = '',
  env = process.env,
  uvBin = 'uv',
  ensureUv,
  spawnFn = spawnTied,
  onStatus = () => {},
  idleMs = HOME_WARM_IDLE_MS,
  primeMessages,
  limits: ownLimits,
  now = Date.now,
}: HomePlayerOptions) {
  const installation = { runtimeDir, scriptPath, lockPath, model, revision, env }
  const limits = { ...HOME_SETUP_LIMITS, ...ownLimits }
  const plans = launchPlansOf(installation)
  const launch: Launch = plan => {
    if (!scriptPath) throw new Error(HELPER_MISSING)
    return spawnFn(plan.bin, plan.args, { env: plan.env, graceMs: limits.killGraceMs }) as ReturnType<Launch>
  }

  const warm = createWarmHelper({ launch, plan: plans.serve, now, limits, idleMs, primeMessages })
  const runStep = createStepRunner(launch)
  const readiness = createReadiness({ installation, limits, runStep, stopWarm: warm.stopWarm })
  const buildRuntime = createRuntimeBuild({
    installation,
    limits,
    runStep,
    readiness,
    warm,
    uvBin,
    ensureUv,
    now,
  })
  const setup = createSetup({
    installation,
    isSupported: isAppleSilicon(machine),
    readiness,
    runJob: createSetupJob({ installation, limits, runStep, readiness, buildRuntime }),
    stopWarm: warm.stopWarm,
    onStatus,
  })
  const isReady = async () => (await setup.status()).state === 'ready'

  return {
    ...setup,
    ...createAnswers({ warm, launch, plan: plans.chat }),
    ...createChecks({ warm, isReady, now }),
    installation,
    launchPlans: () => plans,
    prewarm: async (): Promise<boolean> => (await isReady()) && warm.startWarm() !== undefined,
    /** Settles when the helper has ended. */
    stopWarm: warm.stopWarm,
    warmState: warm.warmState,
  }
}

/**
 * For an operator's tools: checks the record of a field trial on a second Mac against its receipts. It only reads
 * files, and reports every fault, in the order of the trial's steps.
 */
import { type Fields, numberOf, recordOf, textOf } from '../../../base/json/fields'
import { LOCAL_MODELS } from '../../setup/localModelCatalog'
import { createReferenceChecks, isMeaningful, timeOf } from './receipts'

// biome-ignore format: one list
const IDENTITY_FIELDS = ['machineId', 'accountId', 'businessId', 'workspaceId', 'taskId', 'modelId', 'modelRevision']

export interface TrialVerdict {
  ok: boolean
  status: 'pending' | 'testing-ready' | 'paid-horizon' | 'verifier-unit-pass'
  /** The release is valid. Like the next field, true only for an actual record. */
  testingReady?: boolean
  paidHorizon?: boolean
  synthetic?: boolean
  errors: string[]
}

export async function verifyLocalFleetTrial(
  stored: unknown,
  { baseDir = process.cwd(), allowSynthetic = false } = {},
): Promise<TrialVerdict> {
  const record = recordOf(stored)
  if (record.schemaVersion !== 1) return { ok: false, status: 'pending', errors: ['schema_version'] }
  const errors: string[] = []
  const checks: Checks = {
    ...createReferenceChecks(baseDir, record.evidenceMode, errors),
    demand: (code, ...conditions) => void (conditions.every(Boolean) || errors.push(code)),
  }
  const synthetic = record.evidenceMode === 'synthetic'
  const [release, trial] = [recordOf(record.release), recordOf(record.trial)]

  checks.demand('actual_evidence_required', record.evidenceMode === 'actual' || (synthetic && allowSynthetic))
  await checkRelease(release, checks)
  const releaseHolds = errors.length === 0
  checkMachine(trial, release, checks)
  await checkSteps(trial, recordOf(release.artifact).sha256, checks)

  const isComplete = errors.length === 0
  const ok = isComplete && !synthetic
  const whenComplete = synthetic ? 'verifier-unit-pass' : 'paid-horizon'
  const status = isComplete ? whenComplete : releaseHolds ? 'testing-ready' : 'pending'
  return { ok, status, testingReady: releaseHolds && !synthetic, paidHorizon: ok, synthetic, errors }
}

interface Checks extends ReturnType<typeof createReferenceChecks> {
  demand(code: string, ...conditions: unknown[]): void
}

async function checkRelease(
  { version, buildMachineId, artifact, evidence }: Fields,
  { demand, file, receipt }: Checks,
) {
  demand('release_identity', isMeaningful(version), isMeaningful(buildMachineId))
  await file(artifact, 'release_artifact')
  const release = (await receipt(evidence, 'release')) ?? {}
  demand(
    'release_checks',
    release.version === version,
    release.artifactSha256 === recordOf(artifact).sha256,
    release.buildMachineId === buildMachineId,
    affirms(release, 'signed', 'notarized', 'gatekeeperAccepted'),
    names(release, 'signingIdentity', 'notarizationId'),
  )
}

function checkMachine(trial: Fields, release: Fields, { demand }: Checks): void {
  const identity = recordOf(trial.identity)
  const { platform, arch, chip, memoryBytes } = recordOf(trial.machine)
  for (const field of IDENTITY_FIELDS) demand(`trial_${field}`, isMeaningful(identity[field]))
  demand(
    'trial_model_identity',
    /^[\da-f]{40}$/.test(textOf(identity.modelRevision)),
    LOCAL_MODELS.some(({ id }) => id === identity.modelId),
  )
  demand('second_machine_required', identity.machineId !== release.buildMachineId)
  demand(
    'trial_machine_profile',
    platform === 'darwin' && arch === 'arm64',
    /^Apple\b/.test(textOf(chip)),
    (numberOf(memoryBytes) ?? 0) >= 8 * 1024 ** 3,
  )
}

async function checkSteps(trial: Fields, releaseSha256: unknown, { demand, file, receipt }: Checks) {
  const identity = recordOf(trial.identity)
  const missing: Fields = {}

  async function evidence(name: string): Promise<Fields> {
    const found = await receipt(trial[name], name)
    if (!found) return missing
    for (const field of IDENTITY_FIELDS) demand(`${name}_${field}_mismatch`, found[field] === identity[field])
    demand(`${name}_release_mismatch`, found.releaseSha256 === releaseSha256)
    return found
  }

  const installation = await evidence('installation')
  demand(
    'fresh_install_recovery',
    affirms(
      installation,
      'firstTimeSetup',
      'withoutTerminal',
      'ready',
      'weightsVerified',
      'interruptedDownloadRecovered',
    ),
    installation.runtime === 'mlx-lm',
  )

  const localAnswer = await evidence('localAnswer')
  demand(
    'offline_local_answer',
    affirms(localAnswer, 'networkDisabled', 'succeeded'),
    names(localAnswer, 'answer'),
  )

  const result = await evidence('result')
  const resultSha256 = await file(trial.artifact, 'project_artifact')
  demand(
    'useful_local_result',
    names(result, 'resultId', 'summary'),
    resultSha256 && result.artifactSha256 === resultSha256,
    affirms(result, 'desktopVisible', 'cloudVisible'),
    result.engine === 'home',
  )

  const restart = await evidence('restart')
  const [stoppedAt, restartedAt] = [timeOf(restart.stoppedAt), timeOf(restart.restartedAt)]
  demand(
    'restart_recovery',
    restartedAt > stoppedAt,
    result === missing || stoppedAt >= timeOf(result.recordedAt),
    timeOf(restart.recordedAt) >= restartedAt,
    restart.resultId === result.resultId,
    restart.artifactSha256 === recordOf(trial.artifact).sha256,
    affirms(restart, 'desktopVisible', 'cloudVisible'),
  )

  const usefulness = await evidence('usefulness')
  demand(
    'operator_usefulness',
    affirms(usefulness, 'accepted'),
    names(usefulness, 'operatorId', 'judgment'),
    usefulness.resultId === result.resultId,
    restart === missing || timeOf(usefulness.recordedAt) >= restartedAt,
  )

  const payment = await evidence('payment')
  demand(
    'authorized_live_payment',
    payment.environment === 'live' && payment.status === 'paid',
    names(payment, 'transactionId', 'provider', 'authorizedBy'),
    Number.isSafeInteger(payment.amountMinor) && Number(payment.amountMinor) > 0,
    /^[A-Z]{3}$/.test(textOf(payment.currency)),
    payment.authorizedBy === usefulness.operatorId,
    timeOf(payment.authorizedAt) <= timeOf(payment.recordedAt),
  )
}

const affirms = (receipt: Fields, ...fields: string[]) => fields.every(field => receipt[field] === true)

const names = (receipt: Fields, ...fields: string[]) => fields.every(field => isMeaningful(receipt[field]))

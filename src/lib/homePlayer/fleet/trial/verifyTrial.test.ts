import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import { sha256 } from '../../../base/sha256'
import { HOME_PLAYER_MODEL } from '../../identity'
import { verifyLocalFleetTrial } from './verifyTrial'

const at = (hour: number) => `2026-05-04T${hour}:00:00Z`
const yes = (...fields: string[]) => Object.fromEntries(fields.map(field => [field, true]))

/** Verifies a valid trial after these changes to its receipts, its machine or its own fields. */
function verifyWith(changes: Record<string, object>, evidenceMode = 'actual', allowSynthetic = false) {
  const baseDir = temporaryFolder()
  function file(path: string, content: string) {
    writeFileSync(join(baseDir, path), content)
    return { path, sha256: sha256(content) }
  }
  const [build, draft] = [file('build', 'bytes'), file('draft', 'words')]
  const ids = { machineId: 'second', accountId: 'a', businessId: 'b', workspaceId: 'w', taskId: 't' }
  const identity = { ...ids, modelId: HOME_PLAYER_MODEL, modelRevision: 'a'.repeat(40) }
  const common = { ...identity, evidenceMode, recordedAt: at(15), releaseSha256: build.sha256 }
  const receipt = (name: string, fields: object) =>
    file(name, JSON.stringify({ ...common, ...fields, ...changes[name] }))
  const built = { version: '1.0.0', buildMachineId: 'first' }
  const seen = { resultId: 'r', artifactSha256: draft.sha256, ...yes('desktopVisible', 'cloudVisible') }
  // biome-ignore format: one receipt a line
  const trial = {
    identity,
    artifact: draft,
    machine: { platform: 'darwin', arch: 'arm64', chip: 'Apple M1', memoryBytes: 8 * 1024 ** 3, ...changes.machine },
    installation: receipt('installation', { runtime: 'mlx-lm', ...yes('firstTimeSetup', 'withoutTerminal', 'ready', 'weightsVerified', 'interruptedDownloadRecovered') }),
    localAnswer: receipt('localAnswer', { answer: 'Hello', ...yes('networkDisabled', 'succeeded') }),
    result: receipt('result', { ...seen, recordedAt: at(10), summary: 'A note', engine: 'home' }),
    restart: receipt('restart', { ...seen, stoppedAt: at(11), restartedAt: at(12) }),
    usefulness: receipt('usefulness', { accepted: true, operatorId: 'o', judgment: 'Good', resultId: 'r' }),
    payment: receipt('payment', { environment: 'live', status: 'paid', transactionId: 'x', amountMinor: 500, currency: 'USD', provider: 'Bank', authorizedBy: 'o', authorizedAt: at(14) }),
    ...changes.trial,
  }
  const signed = {
    signingIdentity: 'Us',
    notarizationId: 'n',
    ...yes('signed', 'notarized', 'gatekeeperAccepted'),
  }
  const release = {
    ...built,
    artifact: build,
    evidence: receipt('release', { ...built, ...signed, artifactSha256: build.sha256 }),
  }
  return verifyLocalFleetTrial(
    { schemaVersion: 1, evidenceMode, release, trial },
    { baseDir, allowSynthetic },
  )
}

test('only an actual trial in which everything holds counts', async () => {
  expect(await verifyWith({})).toMatchObject({
    ok: true,
    status: 'paid-horizon',
    testingReady: true,
    errors: [],
  })
  expect(await verifyWith({}, 'synthetic', true)).toMatchObject({
    ok: false,
    status: 'verifier-unit-pass',
    testingReady: false,
  })
  expect(await verifyWith({}, 'synthetic')).toMatchObject({
    status: 'pending',
    errors: ['actual_evidence_required'],
  })
  expect(await verifyWith({ release: { notarized: false } })).toMatchObject({
    status: 'pending',
    errors: ['release_checks'],
  })
  expect(await verifyLocalFleetTrial({ schemaVersion: 2 })).toEqual({
    ok: false,
    status: 'pending',
    errors: ['schema_version'],
  })
})

test.each([
  [{ machine: { chip: 'Intel Core' } }, ['trial_machine_profile']],
  [
    { trial: { artifact: { path: 'build', sha256: sha256('words') } } },
    ['project_artifact_integrity', 'useful_local_result'],
  ],
  [
    { trial: { localAnswer: { path: 'TODO', sha256: sha256('') } } },
    ['localAnswer_reference', 'offline_local_answer'],
  ],
  [{ installation: { evidenceMode: 'synthetic' } }, ['installation_provenance']],
  [{ result: { taskId: 'other' } }, ['result_taskId_mismatch']],
  [{ restart: { restartedAt: at(11) } }, ['restart_recovery']],
  [{ usefulness: { recordedAt: at(11) } }, ['operator_usefulness']],
  [{ payment: { authorizedBy: 'another' } }, ['authorized_live_payment']],
  [{ payment: { amountMinor: 0 } }, ['authorized_live_payment']],
])('a trial with %j fails', async (changes, errors) => {
  expect(await verifyWith(changes)).toMatchObject({ ok: false, status: 'testing-ready', errors })
})

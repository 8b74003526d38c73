/**
 * An agent of the registry is offered only once it has been connected, proved by a live turn and approved. This reads
 * and renews the receipts of that way. It starts no agent, installs nothing and spends nothing.
 */
import type { AcpTestNowRefreshResult } from '../../../../types'
import { pathExistsAsync } from '../../../base/files/fileProbes'
import { isRecord, jsonOf } from '../../../base/json/json'
import type { ScriptLauncher } from '../../../base/process/scriptLauncher'
import { resolveProjectDirectoryAsync } from '../../../projects/projectPaths'
import { acpSafeText, boundaryOf, compactAcpTestNow } from './compactReceipts'
import { readConnectionStatus } from './connectionStatus'
import { buildProductExposure } from './productExposure'
import { readReceipt, receiptPathIn, stateFolderOf, writeGateReceipt } from './stateFiles'

const GUIDE = 'acp-test-now'
const GUIDE_LIMITS = { timeoutMs: 15_000, forceKillAfterMs: 3000, maxOutput: 200_000 }
const NOT_APPROVED = 'project not approved'

export interface AcpGatesNeeds {
  scripts: Pick<ScriptLauncher, 'scriptPath' | 'captureScript'>
  safeProjectPathAsync(path: unknown): Promise<string | null>
  defaultConfigCwdAsync(): Promise<string>
}

export type AcpGates = ReturnType<typeof createAcpGates>

export function createAcpGates({ scripts, safeProjectPathAsync, defaultConfigCwdAsync }: AcpGatesNeeds) {
  /** Nothing is written outside the person's projects. */
  const projectOf = async (cwd: unknown) => safeProjectPathAsync(cwd || (await defaultConfigCwdAsync()))

  return {
    buildAcpConnectionStatus: async (cwd: unknown) =>
      readConnectionStatus((await resolveProjectDirectoryAsync(cwd)) ?? (await defaultConfigCwdAsync())),

    /** Written also when it has failures: they withdraw an earlier approval. */
    async writeAcpProductExposure(cwd: unknown, approveLiveProved: boolean) {
      const root = await projectOf(cwd)
      if (!root) throw new Error(NOT_APPROVED)
      const connectionGate = receiptPathIn(stateFolderOf(root), 'connection-gate')
      const outputPath = receiptPathIn(stateFolderOf(root), 'product-exposure')
      const gate = (await readReceipt(connectionGate)) ?? {}
      const exposure = buildProductExposure({
        gate,
        approveLiveProved,
        sources: { connectionGate, outputPath },
      })
      await writeGateReceipt(outputPath, exposure)
      return exposure
    },

    async writeAcpTestNow(cwd: unknown): Promise<NonNullable<AcpTestNowRefreshResult['refresh']>> {
      const root = await projectOf(cwd)
      if (!root) return { ok: false, error: NOT_APPROVED, noAgentStarted: true }
      const stateFolder = stateFolderOf(root)
      const outputPath = receiptPathIn(stateFolder, 'test-now')
      if (!(await pathExistsAsync(scripts.scriptPath(GUIDE))))
        return {
          ok: false,
          outputPath,
          ...boundaryOf({}),
          error: 'ACP test-now receipt writer was not found.',
        }

      const args = ['--json', '--write', '--state-dir', stateFolder, '--output', outputPath]
      const run = await scripts.captureScript(GUIDE, args, { ...GUIDE_LIMITS, cwd: root })
      const printed = jsonOf(run.stdout.trim() || '{}')
      const testNow = compactAcpTestNow(isRecord(printed) ? printed : await readReceipt(outputPath))
      const boundary = boundaryOf(testNow ?? {})
      return {
        ok: run.ok && testNow?.ok === true && Object.values(boundary).every(Boolean),
        checkedAt: testNow?.checkedAt ?? new Date().toISOString(),
        outputPath,
        durationMs: run.durationMs,
        exitCode: run.status,
        timedOut: run.timedOut,
        ...boundary,
        testNow,
        error: run.ok
          ? null
          : acpSafeText(run.error || run.stderr.slice(-4000) || 'ACP test-now refresh failed.', 180),
      }
    },
  }
}

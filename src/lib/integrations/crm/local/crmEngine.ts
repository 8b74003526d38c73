/** Runs `crm.py`, which owns the database, and reads its output. */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { type Refusal, refuse } from '../../../base/answers'
import { isRecent } from '../../../base/durations'
import { messageOf } from '../../../base/errors'
import { listOf, recordOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import type { AgentPathEnv } from '../../../base/process/agentPathEnv'
import type { RunProcessCapture } from '../../../base/process/runProcessCapture'
import type { FolderTrust } from '../../../security/folderTrust/folderTrust'
import type { CrmContact } from '../contactFields'
import { loadCrmViewFiles } from '../lists/listFiles'
import type { SavedList } from '../lists/savedList'
import { normalizeStatusList, type StatusList } from '../statuses'
import type { CrmLocation } from './crmLocation'

export const NO_CRM = 'no local CRM found (open a workspace with apps/crm, or set NUVRO_CRM_REPO)'
const UNTRUSTED = 'This CRM is a program of the project. It runs only when you trust the project’s folder.'
const CRM_OPTIONAL_TTL_MS = 600_000

export interface LocalCrmData {
  repo: string
  contacts: CrmContact[]
  stats: unknown
  /** Null if the engine has no list of its own. */
  statuses: StatusList | null
  views: SavedList[]
  viewErrors: string[]
  /** Unparsed; `parseFitOutput` reads it. */
  fit: unknown
}

export type LocalCrmSnapshot = ({ ok: true } & LocalCrmData) | (Refusal & { repo?: string })

export interface CrmEngineNeeds {
  home: string
  agentPathEnv: AgentPathEnv
  runProcessCapture: RunProcessCapture
  mayRun: FolderTrust['mayRun']
  now?: () => number
}

export function createCrmEngine(needs: CrmEngineNeeds) {
  const { home, agentPathEnv, runProcessCapture, mayRun, now = Date.now } = needs
  const crmOptionalCache = new Map<string, { stamp: string; at: number; value: unknown }>()

  /** `reason` is for a command that turns out to be of no use. */
  async function crmSpawn(crm: CrmLocation, args: string[], timeoutMs = 10_000) {
    if (crm.project && !(await mayRun(crm.project))) throw new Error(UNTRUSTED)
    const env = agentPathEnv()
    const path = [join(home, '.pyenv/shims'), join(home, '.pyenv/bin'), ...(env.PATH?.split(':') ?? [])]
    const engine = crm.kind === 'workspace' ? [crm.engine, '--db', crm.db] : ['crm.py']
    const run = await runProcessCapture(env.NUVRO_PYTHON || env.PYTHON || 'python3', [...engine, ...args], {
      cwd: crm.dir,
      env: { ...env, PATH: [...new Set(path)].join(':') },
      timeoutMs,
      forceKillAfterMs: 1,
      maxOutput: 16 * 1024 * 1024,
    })
    const error = run.timedOut ? `crm.py timed out after ${timeoutMs}ms` : run.error
    const reason = run.stderr.trim() || error || `crm.py ${args[0]} failed`
    return { ok: run.ok, stdout: run.stdout.trim(), reason }
  }

  /** Older engines lack these commands, and ranking is slow, so even a failure is cached until the database changes. */
  async function crmOptionalJson(crm: CrmLocation, args: string[], timeoutMs: number): Promise<unknown> {
    const key = `${crm.db}|${args.join(' ')}`
    const stamp = await stat(crm.db).then(
      ({ mtimeMs, size }) => `${mtimeMs}:${size}`,
      () => null,
    )
    const known = crmOptionalCache.get(key)
    if (known?.stamp === stamp && isRecent(known.at, CRM_OPTIONAL_TTL_MS, now())) return known.value
    const { ok, stdout } = await crmSpawn(crm, args, timeoutMs)
    const value = ok ? (jsonOf(stdout) ?? null) : null
    if (stamp) crmOptionalCache.set(key, { stamp, at: now(), value })
    return value
  }

  async function loadLocalCrmSnapshot(crm: CrmLocation | null): Promise<LocalCrmSnapshot> {
    if (!crm) return refuse(NO_CRM)
    const repo = crm.dir
    try {
      const [run, ownStatuses, fit] = await Promise.all([
        crmSpawn(crm, ['json'], 8000),
        crmOptionalJson(crm, ['statuses', '--json'], 3000),
        crmOptionalJson(crm, ['fit', '--json', '--limit', '100'], 5000),
      ])
      if (!run.ok || !run.stdout) return { ...refuse(run.reason.slice(0, 200)), repo }
      const output = recordOf(JSON.parse(run.stdout))
      const contacts = listOf(output.contacts).map(recordOf)
      const statuses = normalizeStatusList(ownStatuses)
      const { views, invalid } = await loadCrmViewFiles(repo, statuses ?? undefined)
      return {
        ok: true,
        repo,
        contacts,
        stats: output.stats ?? null,
        statuses,
        views,
        viewErrors: invalid,
        fit,
      }
    } catch (error) {
      return refuse(messageOf(error).slice(0, 200))
    }
  }

  return { crmSpawn, loadLocalCrmSnapshot }
}

/** Experience points for accepted work, across the person's workspaces: as a profile, and day by day for the calendar. */
import type { CareerXpProfile, CareerXpSnapshot } from '../../../types'
import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'
import { sum } from '../../base/statistics'
import { localDayKey } from '../../base/text/localDay'
import { lineStart } from '../../base/text/plainText'
import { extractJsonObject } from '../../productCli/cliJsonOutput'
import type { NuvroCli } from '../../productCli/nuvroCli'
import { careerXpSearchRoot, readLedgers, verifiedCareerXpProjection } from './careerLedgers'
import {
  amountOf,
  CAREER_XP_PROFILE_SCHEMA,
  careerXpLevelFromTotal,
  levelProgress,
  normalizeCareerXpProfile,
  totalXpOf,
} from './careerXpShape'
import { readAllCareerXpProjections, readCareerXpProjection } from './localProfiles'

const STATUS_TIMEOUT_MS = 12_000
const CAREER_XP_STATUS_MAX_BUFFER = 1_048_576

export interface CareerXpNeeds {
  /** The folders with the person's workspaces. */
  home: string
  collectionFolder: string
  /** Used without a project. */
  workingFolder: string
  safeProjectPathAsync: (path: string) => Promise<string | null>
  nuvroCli: Pick<NuvroCli, 'spawnNuvroCliAsync' | 'agentPathEnv'>
}

export type CareerXp = ReturnType<typeof createCareerXp>

export function createCareerXp({
  home,
  collectionFolder,
  workingFolder,
  safeProjectPathAsync,
  nuvroCli,
}: CareerXpNeeds) {
  /** The profile, or the reason for the failure. */
  async function askTool(root: string, searchRoot: string): Promise<Fields | string> {
    const { ok, stdout, stderr } = await nuvroCli.spawnNuvroCliAsync(
      ['xp', 'status', '--all', '--json', '--root', searchRoot, '--workspace', root],
      {
        cwd: root,
        env: { ...nuvroCli.agentPathEnv(), NODE_NO_WARNINGS: '1', NUVRO_SKIP_UPDATE_CHECK: '1' },
        timeoutMs: STATUS_TIMEOUT_MS,
        maxOutput: CAREER_XP_STATUS_MAX_BUFFER,
      },
    )
    if (!ok) return stderr || stdout
    return extractJsonObject(stdout) ?? 'Career XP did not return a readable profile.'
  }

  return {
    async buildCareerXpProfile(projectPath = ''): Promise<CareerXpProfile> {
      const root = (await safeProjectPathAsync(projectPath)) ?? workingFolder
      const searchRoot = careerXpSearchRoot(root, collectionFolder, home)
      const answer = await askTool(root, searchRoot)
      if (typeof answer !== 'string') return normalizeCareerXpProfile(answer, root)
      const local =
        (await readAllCareerXpProjections(root, searchRoot)) ?? (await readCareerXpProjection(root))
      if (local) return annotateCareerXpFallback(local, answer || 'Career XP command unavailable.')
      const error = lineStart(answer, 500) || 'Career XP profile unavailable.'
      return { ok: false, schema: CAREER_XP_PROFILE_SCHEMA, workspaceRoot: root, error }
    },

    async loadCareerXpCalendarSnapshot(): Promise<CareerXpSnapshot> {
      const ledgers = await readLedgers(careerXpSearchRoot(workingFolder, collectionFolder, home))
      const verified = ledgers.flatMap(({ projection }) =>
        projection && verifiedCareerXpProjection(projection) ? [projection] : [],
      )
      const totalXp = sum(verified.map(projection => totalXpOf(projection) ?? 0))
      const label = verified.map(({ metric_label }) => textOf(metric_label)).findLast(Boolean)
      const xpOn = xpByDay(verified)
      return {
        ok: true,
        metricLabel: label?.slice(0, 40) ?? 'VezazEV',
        totalXp,
        // The file's own number for today may be from an earlier day.
        todayXp: xpOn.get(localDayKey(Date.now())) ?? 0,
        level: careerXpLevelFromTotal(totalXp),
        nextLevelProgress: levelProgress(totalXp),
        days: [...xpOn].map(([date, xp]) => ({ date, xp })).sort((a, b) => a.date.localeCompare(b.date)),
        verifiedWorkspaceCount: verified.length,
        updatedAt: new Date().toISOString(),
      }
    },
  }
}

function annotateCareerXpFallback(profile: CareerXpProfile, reason: string): CareerXpProfile {
  const why = lineStart(reason, 220)
  const note = why ? `CLI fallback used: ${why}` : 'CLI fallback used.'
  return { ...profile, partial: true, integrityNote: `${profile.integrityNote} ${note}`.trim() }
}

function xpByDay(projections: Fields[]): Map<string, number> {
  const xpOn = new Map<string, number>()
  for (const { contribution_graph } of projections)
    for (const day of listOf(recordOf(contribution_graph).days).map(recordOf)) {
      const date = textOf(day.date)
      if (/^\d{4}-\d{2}-\d{2}$/.test(date)) xpOn.set(date, (xpOn.get(date) ?? 0) + (amountOf(day.xp) ?? 0))
    }
  return xpOn
}

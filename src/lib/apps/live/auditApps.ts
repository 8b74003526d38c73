/** The two apps that show stored audits. Until the first audit each shows its seed, which invites one. */
import { join } from 'node:path'
import type { AppDataSource } from '../neighbours'
import { buildAeoExperience } from './aeoScreen'
import { loadAeoSnapshot, loadSecuritySnapshot } from './auditSnapshots'
import { buildSecurityExperience } from './securityScreen'

const AEO_CONNECTOR = 'aeo-audit'
const SECURITY_CONNECTOR = 'security-audit'

/** By connector. */
export const createAuditApps = (dataFolder: string, appFolder: string): ReadonlyMap<string, AppDataSource> =>
  new Map([
    [AEO_CONNECTOR, aeoApp(join(dataFolder, 'aeo'))],
    [SECURITY_CONNECTOR, securityApp(join(appFolder, 'nuvro', 'runs'))],
  ])

const aeoApp = (folder: string): AppDataSource => ({
  async liveScreen(connector, seed) {
    const live = buildAeoExperience(await loadAeoSnapshot(folder), seed)
    return {
      ok: true,
      connector,
      experience: live ?? seed,
      connected: !!live,
      source: live ? 'aeo-audit' : 'aeo-seed',
    }
  },

  async appPromptContext() {
    const lines = (await loadAeoSnapshot(folder)).map(({ target, score, max, signals }) => {
      const parts = signals.map(({ label, points, max }) => `${label}=${points}/${max}`)
      return `Domain ${target}: AEO score ${score}/${max}; signals: ${parts.join(', ')}.`
    })
    return lines.join('\n') || 'No AEO audit data yet.'
  },
})

const securityApp = (folder: string): AppDataSource => ({
  async liveScreen(connector, seed) {
    const live = buildSecurityExperience(await loadSecuritySnapshot(folder), seed)
    const source = live ? 'security-audit' : 'security-seed'
    return { ok: true, connector, experience: live ?? seed, connected: !!live, source }
  },

  async appPromptContext() {
    const packet = await loadSecuritySnapshot(folder)
    if (!packet) return 'No security audit data yet.'
    const { passed, total, blockers, warnings } = packet
    const failing = blockers.map(({ name }) => name).join(', ') || 'none'
    return `Security posture: ${passed}/${total} checks passing, ${blockers.length} blocker(s), ${warnings.length} warning(s). Failing checks: ${failing}.`
  },
})

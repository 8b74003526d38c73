/**
 * Answers requests of the orb's home stage. A window only names a project and a label; what is read and written is
 * decided here.
 */
import type { MainBridge } from '../../../bridge/main'
import { messageOf } from '../../lib/base/errors'
import { recordOf, textOf } from '../../lib/base/json/fields'
import { isHomePlayerThread } from '../../lib/homePlayer/homePlayerThread'
import { appendOrbChoice } from '../../lib/orb/context/appendOrbChoice'
import { collectOrbContext, UNREADABLE_PROJECT } from '../../lib/orb/context/orbContext'
import type { OrbFeedGlance } from '../../lib/orb/feedGlance'
import { failedLoopFeed, readOrbLoopFeed } from '../../lib/orb/loopFeed/orbLoopFeed'
import type { PageMessage } from '../../lib/security/pages'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { ThreadStore } from '../../lib/threads/threadStore'

export interface HomeStageNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
  threads: Pick<ThreadStore, 'listThreadsAsync' | 'sweepDovuvuruBgEphemera'>
  orbFeedGlance: OrbFeedGlance
  /** Whether somebody is at the computer and can see the window that asks. */
  isPersonPresent: (message: PageMessage) => Promise<boolean>
  logTelemetry: LogTelemetry
  now?: () => number
}

const ORB_OPEN_TELEMETRY_COOLDOWN_MS = 60_000
const INVALID_PROJECT = 'invalid project'

export function homeStageFeature(needs: HomeStageNeeds): void {
  const { bridge, safeProjectPathAsync, threads, logTelemetry, now = Date.now } = needs
  const orbOpenLastLogged = new Map<string | null, number>()

  bridge.handle('getOrbContext', async (payload, message) => {
    const startedAt = now()
    try {
      const root = await safeProjectPathAsync(payload?.projectPath)
      const projectId = textOf(payload?.projectId)
      const listed = projectId ? await threads.listThreadsAsync(projectId) : []
      await threads.sweepDovuvuruBgEphemera(projectId, listed)
      // A move tells an engine the title of its chat.
      const chats = listed.filter(chat => !isHomePlayerThread(chat))
      const context = await collectOrbContext(root, { threads: chats, now: startedAt })

      // The stage asks after every turn, but the log should only tell when a person saw the orb.
      const isPresent = await needs.isPersonPresent(message).catch(() => true)
      const sinceLogged = startedAt - (orbOpenLastLogged.get(root) ?? Number.NEGATIVE_INFINITY)
      if (isPresent && sinceLogged >= ORB_OPEN_TELEMETRY_COOLDOWN_MS) {
        orbOpenLastLogged.set(root, startedAt)
        const suggestionCount = context.suggestions.length
        logTelemetry('orb_open', { ok: true, suggestionCount, durationMs: now() - startedAt })
      }
      return context
    } catch (error) {
      logTelemetry('orb_open', {
        ok: false,
        error: messageOf(error).slice(0, 200),
        durationMs: now() - startedAt,
      })
      return UNREADABLE_PROJECT
    }
  })

  bridge.handle('recordOrbChoice', async payload => {
    const { projectPath, label, source, index } = recordOf(payload)
    const root = await safeProjectPathAsync(projectPath).catch(() => null)
    const result = root
      ? await appendOrbChoice(root, label, new Date(now()))
      : { ok: false, error: INVALID_PROJECT }
    logTelemetry('orb_option', {
      ok: result.ok,
      source: source === 'key' || source === 'text' ? source : 'tap',
      index: Number.isInteger(index) ? index : null,
    })
    return result
  })

  bridge.handle('getOrbLoopFeed', payload =>
    safeProjectPathAsync(payload?.projectPath)
      .then(root => (root ? readOrbLoopFeed(root) : failedLoopFeed(INVALID_PROJECT)))
      .catch(error => failedLoopFeed(messageOf(error))),
  )

  bridge.handle('getOrbFeedGlance', (payload, message) =>
    needs.isTrustedSender(message) ? needs.orbFeedGlance.read(payload) : { ok: false },
  )
}

import { calendarFeature } from '../../src/features/integrations/calendar'
import { createGoogleScope } from '../../src/features/integrations/googleRequests'
import type { GetConfigPayload, MainConfig } from '../../src/lib/account/configuration'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import type { RunAppleScript, RunJavaScript } from '../../src/lib/base/process/runAppleScript'
import { createDesktopCalendar } from '../../src/lib/integrations/calendar/desktopCalendar'
import { createCareerXp } from '../../src/lib/integrations/career/careerXp'
import { createGoogleCaches } from '../../src/lib/integrations/google/cache/googleCaches'
import { createGoogleSessionGuard } from '../../src/lib/integrations/google/sessionGuard'
import { connectedClient } from '../fakes/backend/connectedClient'
import { signInOf } from '../fakes/backend/tokens'
import { fakeBridge } from './fakeIpc'
import { nuvroCliAtWork } from './nuvroCliAtWork'
import { temporaryFolder } from './temporaryFolder'

export const EVENTS = '/api/integrations/google-calendar/events'

/**
 * The calendar behind the bridge, with its guard and its cache, for Ann. With `runAppleScript` it is on a Mac, whose
 * store of events is closed unless `runJavaScript` opens it. Any project named has a business.
 */
export async function calendarAtWork({
  runAppleScript = undefined as RunAppleScript | undefined,
  runJavaScript = (async () => ({ ok: false, error: 'Not allowed.' })) as RunJavaScript,
  hint = false,
} = {}) {
  const home = temporaryFolder()
  const { backend, googleApiJson } = await connectedClient({ googleSessionGuard: () => guard })
  const signIn = { backendUrl: backend.url, authToken: signInOf('ann').token, userId: 'ann' }
  const getConfigPayloadAsync: GetConfigPayload = async () => ({ ...signIn }) as MainConfig
  const guard = createGoogleSessionGuard(getConfigPayloadAsync)
  const caches = createGoogleCaches({ home, guard, queueFileOperation: createFileQueue().queueFileOperation })
  const clock = { ahead: 0 }
  const noticed: unknown[] = []
  const calendar = createDesktopCalendar({
    isMac: runAppleScript !== undefined,
    isDisabled: false,
    runAppleScript: runAppleScript ?? (() => Promise.reject(new Error('This is no Mac.'))),
    runJavaScript,
    now: () => Date.now() + clock.ahead,
    caches,
    getConfigPayloadAsync,
    googleApiJson,
    integrationConnectedHint: async () => hint,
    noteCalendarSnapshot: async ({ events }) => noticed.push(events),
    logTelemetry: () => {},
  })
  const capture = async (_window: number, projectId = '') => ({
    ok: true,
    businessId: projectId && 'b1',
    session: await guard.capture(),
  })
  const { bridge, tarquen } = fakeBridge()
  calendarFeature({
    bridge,
    calendar,
    googleScoped: createGoogleScope({
      isTrustedSender: () => true,
      googleProjectContext: { capture },
      googleSessionGuard: guard,
    }),
    career: createCareerXp({
      home,
      collectionFolder: home,
      workingFolder: home,
      safeProjectPathAsync: async () => null,
      nuvroCli: nuvroCliAtWork(home).nuvroCli,
    }),
  })
  return {
    backend,
    caches,
    calendar,
    clock,
    noticed,
    signIn,
    tarquen,
    guarded: async <Value>(work: () => Promise<Value>) =>
      guard.run(await capture(0), async () => ({ ok: true, value: await work() })),
    writes: () => backend.requests.filter(({ route }) => !route.startsWith('GET')),
  }
}

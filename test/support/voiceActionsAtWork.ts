/** Spoken actions behind their gate, on the stand-in Mac, with one display to the left of the primary one. */
import { join } from 'node:path'
import { vi } from 'vitest'
import { nearestDisplay } from '../../shell/displays'
import { type DesktopActionsNeeds, desktopActionsFeature } from '../../src/features/voice/desktopActions'
import type { Fields } from '../../src/lib/base/json/fields'
import { createProcessCapture, type RunProcessCapture } from '../../src/lib/base/process/runProcessCapture'
import { createMacAccess } from '../../src/lib/computerUse/macAccess'
import { createActionTickets } from '../../src/lib/security/actionTickets'
import { createConfirmations } from '../../src/lib/security/confirmations'
import type { Desktop } from '../../src/lib/voice/actions/desktop'
import { createDispatcher, type DispatcherNeeds } from '../../src/lib/voice/actions/dispatcher'
import { createFrontApp } from '../../src/lib/voice/actions/mac/frontApp'
import { createMac } from '../../src/lib/voice/actions/mac/runner'
import type { VoiceDesktopActionPayload } from '../../src/types'
import { fakeMac } from '../fakes/mac/fakeMac'
import { fakeBridge } from './fakeIpc'
import { temporaryFolder } from './temporaryFolder'

const displays = [
  { bounds: { x: 0, y: 0, width: 1440, height: 900 }, workArea: { x: 0, y: 25, width: 1440, height: 875 } },
  {
    bounds: { x: -1280, y: 0, width: 1280, height: 800 },
    workArea: { x: -1280, y: 0, width: 1280, height: 800 },
  },
].map((display, id) => ({ id, scaleFactor: 1, ...display }))

interface Options {
  platform?: NodeJS.Platform
  /** Replaces the stand-in Mac's programs. */
  programs?: RunProcessCapture
  /** For the actions on a project's loop. */
  loop?: Pick<DispatcherNeeds['loop'], 'pauseSwitch' | 'boundedRuns' | 'durationRuns'> & {
    projectPath: string
  }
}

export function voiceActionsAtWork({ platform = 'darwin', programs, loop }: Options = {}) {
  const [standIn, home, tickets] = [fakeMac(), temporaryFolder(), createActionTickets()]
  const confirmations = createConfirmations(tickets)
  const run = createProcessCapture({
    agentPathEnv: () => process.env,
    defaultSpawnCwdAsync: async () => home,
  })
  const mac = createMac({ ...standIn.machine, platform }, programs ?? run)
  const clipboard = {
    text: '',
    readText: async () => clipboard.text,
    async writeText(text: string) {
      clipboard.text = text
    },
  }
  const safeProjectPathAsync = async (path: string) => (path === loop?.projectPath ? path : null)
  const desktop = {
    mac,
    access: createMacAccess(standIn.machine),
    ownProcessIds: () => [4712],
    home,
    screenshotFolder: join(home, 'screenshots'),
    clipboard,
    screen: {
      getPrimaryDisplay: () => displays[0],
      getDisplayNearestPoint: point => nearestDisplay(displays, point),
      getCursorScreenPoint: () => undefined,
    },
    openOrdinaryExternal: vi.fn(async () => {}),
    openExternal: vi.fn(async () => {}),
    showItemInFolder: vi.fn(),
    approveReadPath: vi.fn(async () => {}),
    safeProjectPathAsync,
  } satisfies Desktop
  const [googleApiJson, runPageAction] = [vi.fn(), vi.fn()]
  const dispatcher = createDispatcher({
    desktop,
    loop: { ...loop!, safeProjectPathAsync, ...confirmations },
    calendar: {
      getConfigPayloadAsync: async () => ({ backendUrl: '', authToken: 'signed-in' }),
      googleApiJson,
    },
    neighbours: { browserPages: { runPageAction } },
  })

  const { bridge, tarquen } = fakeBridge()
  const gate = {
    isTrustedSender: vi.fn(() => true),
    googleContextForSender: vi.fn<DesktopActionsNeeds['googleContextForSender']>(async () => ({
      ok: true,
      businessId: 'b1',
    })),
    frontApp: createFrontApp(mac, () => false),
    logTelemetry: vi.fn(),
  }
  desktopActionsFeature({
    ...gate,
    bridge,
    hasVoiceDesktopHumanIntent: confirmations.hasVoiceDesktopHumanIntent,
    googleSessionGuard: { run: (_context, work) => work() },
    loadDispatcher: async () => dispatcher,
  })

  function confirmation(wanted: Parameters<typeof tickets.issueActionIntentTicket>[0], fields: Fields) {
    const { ticket, issuedAt } = tickets.issueActionIntentTicket(wanted) as Fields
    return { confirmed: true, ticket, issuedAt, ...fields }
  }
  const allowed = (kind: string) => ({
    kind,
    confirmHumanIntent: confirmation({ kind }, { source: 'voice-desktop-parser', actionKind: kind }),
  })
  const send = (payload: Fields) =>
    tarquen.runVoiceDesktopAction(payload as unknown as VoiceDesktopActionPayload)
  const scope = 'voice-orchestration-execute'

  return {
    ...gate,
    desktop,
    clipboard,
    home,
    standIn,
    googleApiJson,
    runPageAction,
    allowed,
    send,
    /** As after "Allow once". */
    act: (kind: string, fields: Fields = {}) => send({ ...fields, ...allowed(kind) }),
    autonomy: () => ({
      confirmAutonomyPolicy: confirmation(
        { kind: 'autonomy-policy', scope },
        { source: 'renderer-autonomy-policy', scope },
      ),
    }),
    /** The lines of every script so far. */
    scripts: () =>
      standIn.calls('osascript').map(({ args }) => args.filter((_, at) => args[at - 1] === '-e')),
  }
}

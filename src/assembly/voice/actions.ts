/** What a spoken sentence can do on this computer. Only the gate is loaded before the first action. */
import { join } from 'node:path'
import { app, clipboard, screen, shell } from '../../../shell'
import { desktopActionsFeature } from '../../features/voice/desktopActions'
import { detectMachine } from '../../lib/base/machine'
import { createMacAccess } from '../../lib/computerUse/macAccess'
import type { Dispatcher } from '../../lib/voice/actions/dispatcher'
import { createFrontApp, type FrontApp } from '../../lib/voice/actions/mac/frontApp'
import { createMac } from '../../lib/voice/actions/mac/runner'
import type { Areas } from '..'
import { voiceActionsSlots } from '../slots'

export interface VoiceActionsArea {
  frontApp: FrontApp
}

export function assembleVoiceActions(areas: Areas): VoiceActionsArea {
  const { account, application, backend, googleSession, launch, projects, security } = areas
  const { safeProjectPathAsync } = projects
  // The demo pretends a Mac for this area alone.
  const { TARQUEN_FAKE_VOICE_MACHINE: pretended } = launch.env
  const machine = pretended ? detectMachine({ TARQUEN_FAKE_MACHINE: pretended }) : launch.machine
  const mac = createMac(machine, application.runProcessCapture)
  const frontApp = createFrontApp(mac, () => security.openWindows().some(window => window.isFocused()))
  let dispatcher: Promise<Dispatcher> | undefined

  async function makeDispatcher(): Promise<Dispatcher> {
    const { createDispatcher } = await import('../../lib/voice/actions/dispatcher')
    const { pauseSwitch, boundedRuns, durationRuns } = areas.teamHub
    const { hasAutonomyPolicyConfirmation } = security.confirmations
    return createDispatcher({
      desktop: {
        mac,
        access: createMacAccess(machine),
        ownProcessIds: app.getProcessIds,
        home: launch.home,
        screenshotFolder: join(launch.dataFolder, 'attachments', 'voice-screenshots'),
        clipboard,
        screen,
        openOrdinaryExternal: account.links.openOrdinaryExternal,
        openExternal: shell.openExternal,
        showItemInFolder: shell.showItemInFolder,
        approveReadPath: security.approveReadPath,
        safeProjectPathAsync,
      },
      loop: { pauseSwitch, boundedRuns, durationRuns, safeProjectPathAsync, hasAutonomyPolicyConfirmation },
      calendar: {
        getConfigPayloadAsync: account.getConfigPayloadAsync,
        googleApiJson: backend.googleApiJson,
      },
      neighbours: voiceActionsSlots(),
    })
  }

  desktopActionsFeature({
    bridge: security.bridge,
    isTrustedSender: security.isTrustedSender,
    hasVoiceDesktopHumanIntent: security.confirmations.hasVoiceDesktopHumanIntent,
    googleContextForSender: googleSession.googleContextForSender,
    googleSessionGuard: googleSession.googleSessionGuard,
    frontApp,
    loadDispatcher: () => (dispatcher ??= makeDispatcher()),
    logTelemetry: launch.telemetry.logTelemetry,
  })
  return { frontApp }
}

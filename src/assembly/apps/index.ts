/** The catalog of apps, their screens, and the one-shot turns that generate apps, screens and the blocks of documents. */
import { join } from 'node:path'
import { appsFeature } from '../../features/apps/apps'
import { localAppsFeature } from '../../features/apps/localApps'
import { defaultPackRoot } from '../../lib/apps/appCatalog'
import { createAppScreens } from '../../lib/apps/appScreens'
import { createGeneratedBlocks } from '../../lib/apps/generation/generatedBlocks'
import { createGenerationEngines, type GenerationEngines } from '../../lib/apps/generation/generationEngines'
import { createAuditApps } from '../../lib/apps/live/auditApps'
import type { LocalCatalog } from '../../lib/apps/local/localCatalog'
import type { MakeApp } from '../../lib/apps/local/makeApp'
import type { Areas } from '..'
import { appsSlots } from '../slots'

export type AppsArea = GenerationEngines & { catalogRoot: string; localCatalog(): Promise<LocalCatalog> }

export function assembleApps(areas: Areas): AppsArea {
  const { account, backend, cloudEngine, engines, projects, security, windows } = areas
  const { appPath, dataFolder, env, telemetry } = areas.launch
  const { logTelemetry } = telemetry

  const generation = createGenerationEngines({
    getConfigPayloadAsync: account.getConfigPayloadAsync,
    resolveNuvro2BackendUrl: cloudEngine.resolveNuvro2BackendUrl,
    streamSsePostWithRetry: backend.streamSsePostWithRetry,
    askClaude: engines.forOneRun.claude.ask,
  })
  const catalogRoot = join(dataFolder, 'local-apps')
  // Loaded on first use, as these two need the YAML library.
  let catalog: LocalCatalog | undefined
  async function localCatalog() {
    const { createLocalCatalog } = await import('../../lib/apps/local/localCatalog')
    catalog ??= createLocalCatalog(catalogRoot)
    return catalog
  }
  const makeApp: MakeApp = async (...wanted) => {
    const { createMakeApp } = await import('../../lib/apps/local/makeApp')
    return createMakeApp({ engines: generation, localCatalog: await localCatalog(), logTelemetry })(...wanted)
  }
  const audits = createAuditApps(dataFolder, appPath)

  appsFeature({
    bridge: security.bridge,
    screens: createAppScreens({
      packRoot: defaultPackRoot(appPath, env),
      logTelemetry,
      safeProjectPathAsync: projects.safeProjectPathAsync,
      isPathReadableAsync: security.fileAccess.isPathReadableAsync,
      runAppGenerationTurn: generation.runAppGenerationTurn,
      listLocalApps: async path => (await localCatalog()).list(path),
      sourceOf: connector => audits.get(connector) ?? appsSlots(areas),
    }),
    blocks: createGeneratedBlocks({ engines: generation, account, apiJson: backend.apiJson, logTelemetry }),
  })

  const slots = new WeakMap<object, number>()
  let lastSlot = 0
  windows.accompany({ opened: window => void slots.set(window, ++lastSlot) })
  localAppsFeature({
    bridge: security.bridge,
    localCatalog,
    makeApp,
    safeProjectPathAsync: projects.safeProjectPathAsync,
    slotOf: message => slots.get(windows.windowOf(message) ?? {}),
  })
  return { ...generation, catalogRoot, localCatalog }
}

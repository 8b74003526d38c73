/** The catalog of apps, their screens, and the one-shot turns that generate screens and the blocks of documents. */
import { appsFeature } from '../features/apps/apps'
import { defaultPackRoot } from '../lib/apps/appCatalog'
import { createAppScreens } from '../lib/apps/appScreens'
import { createGeneratedBlocks } from '../lib/apps/generation/generatedBlocks'
import { createGenerationEngines, type GenerationEngines } from '../lib/apps/generation/generationEngines'
import type { Areas } from '.'
import { appsSlots } from './slots'

export function assembleApps(areas: Areas): GenerationEngines {
  const { account, application, backend, cloudEngine, engines, projects, security } = areas
  const { appPath, env, telemetry } = areas.launch
  const { logTelemetry } = telemetry

  const generation = createGenerationEngines({
    getConfigPayloadAsync: account.getConfigPayloadAsync,
    resolveNuvro2BackendUrl: cloudEngine.resolveNuvro2BackendUrl,
    streamSsePostWithRetry: backend.streamSsePostWithRetry,
    findClaudeBinaryAsync: engines.search.findClaudeBinaryAsync,
    claudeProcessEnv: engines.claude.environment.claudeProcessEnv,
    runProcessCapture: application.runProcessCapture,
  })
  appsFeature({
    bridge: security.bridge,
    screens: createAppScreens({
      packRoot: defaultPackRoot(appPath, env),
      logTelemetry,
      safeProjectPathAsync: projects.safeProjectPathAsync,
      isPathReadableAsync: security.fileAccess.isPathReadableAsync,
      runAppGenerationTurn: generation.runAppGenerationTurn,
      neighbours: appsSlots(areas),
    }),
    blocks: createGeneratedBlocks({ engines: generation, account, apiJson: backend.apiJson, logTelemetry }),
  })
  return generation
}

/** The one list of every engine's models. */
import { modelCatalogFeature } from '../../features/engines/modelCatalog'
import { type CatalogLoader, createCatalogLoader } from '../../lib/engines/catalog/catalogLoader'
import type { Areas } from '..'

export interface ModelCatalogArea extends CatalogLoader {
  broadcastModelCatalogChanged(): void
}

export function assembleModelCatalog(areas: Areas): ModelCatalogArea {
  const { account, application, backend, engines, launch, security, windows } = areas
  const broadcastModelCatalogChanged = () => security.bridge.push(windows.pages(), 'onModelCatalogChanged')
  const catalog = createCatalogLoader({
    home: launch.home,
    env: launch.env,
    files: launch.files,
    runProcessCapture: application.runProcessCapture,
    search: engines.search,
    codexAccounts: engines.codex.accounts,
    backendSignIn: () => account.getConfigPayloadAsync({ includeCli: false }),
    apiJsonCached: backend.apiJsonCached,
    onChanged: broadcastModelCatalogChanged,
  })
  modelCatalogFeature({ bridge: security.bridge, catalog, broadcastModelCatalogChanged })
  launch.boot.afterFirstPaint(() => catalog.refreshModelCatalog())
  return { ...catalog, broadcastModelCatalogChanged }
}

import type { MainBridge } from '../../../bridge/main'
import type { CatalogLoader } from '../../lib/engines/catalog/catalogLoader'

export interface ModelCatalogNeeds {
  bridge: MainBridge
  catalog: Pick<CatalogLoader, 'getModelCatalog' | 'refreshModelCatalog' | 'listCodexModels'>
  broadcastModelCatalogChanged: () => void
}

/** The models that pickers offer. A window that gets no catalog goes on with the built-in ones. */
export function modelCatalogFeature({
  bridge,
  catalog,
  broadcastModelCatalogChanged,
}: ModelCatalogNeeds): void {
  bridge.handle('listCodexModels', () => catalog.listCodexModels())
  bridge.handle('getModelCatalog', () => catalog.getModelCatalog().catch(() => null))

  bridge.handle('refreshModelCatalog', async () => {
    const refreshed = await catalog.refreshModelCatalog({ discover: true }).catch(() => null)
    if (refreshed) broadcastModelCatalogChanged()
    return refreshed
  })
}

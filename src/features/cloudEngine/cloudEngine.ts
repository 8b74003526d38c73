import type { MainBridge } from '../../../bridge/main'
import type { CloudEngine } from '../../lib/cloudEngine/cloudEngine'

export interface CloudEngineFeatureNeeds {
  bridge: MainBridge
  cloudEngine: CloudEngine
  addLane: (lane: CloudEngine['lanes'][number]) => void
}

/** The engines at the backend as windows meet them. */
export function cloudEngineFeature({ bridge, cloudEngine, addLane }: CloudEngineFeatureNeeds): void {
  for (const lane of cloudEngine.lanes) addLane(lane)
  bridge.handle('getNuvro2ModelAvailability', cloudEngine.getNuvro2ModelAvailability)
}

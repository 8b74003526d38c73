import type { MainBridge } from '../../../bridge/main'
import type { WindowChatOwnership } from '../../lib/chat/ownership/windowChatOwnership'
import type { Engines } from '../../lib/engines/engines'
import { claudeFeature } from './claude'
import { codexRequestsFeature } from './codexRequests'
import { engineReadinessFeature } from './readiness'

export interface EnginesFeatureNeeds {
  bridge: MainBridge
  engines: Engines
  ownership: WindowChatOwnership
  addLane: (lane: Engines['lanes'][number]) => void
}

/** The coding engines as windows meet them. */
export function enginesFeature({ bridge, engines, ownership, addLane }: EnginesFeatureNeeds): void {
  for (const lane of engines.lanes) addLane(lane)
  claudeFeature({ bridge, claude: engines.claude, ownership })
  codexRequestsFeature({ bridge, codex: engines.codex })
  engineReadinessFeature({ bridge, engines })
}

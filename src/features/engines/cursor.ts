import type { MainBridge } from '../../../bridge/main'
import type { Cursor } from '../../lib/engines/cursor/cursor'
import type { EngineRouter } from '../chat/router'

export interface CursorFeatureNeeds {
  bridge: MainBridge
  cursor: Cursor
  addLane: EngineRouter['addLane']
}

export function cursorFeature({ bridge, cursor, addLane }: CursorFeatureNeeds) {
  addLane(cursor.lane)
  bridge.handle('listCursorNuvroSkills', ({ cwd }) => cursor.listCursorNuvroSkills(cwd))
}

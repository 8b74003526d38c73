import type { MainBridge } from '../../../bridge/main'
import type { Studio } from '../../lib/apps/studio/studioBridge'
import { refuse } from '../../lib/base/answers'
import type { PageMessage } from '../../lib/security/pages'

export interface StudioFeatureNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  studio: Studio
}

export function studioFeature({ bridge, isTrustedSender, studio }: StudioFeatureNeeds): void {
  bridge.handle('studio', (request, message) =>
    isTrustedSender(message) ? studio(request) : refuse('untrusted sender'),
  )
}

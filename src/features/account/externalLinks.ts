import type { MainBridge } from '../../../bridge/main'
import type { ExternalLinks } from '../../lib/account/externalLinks'

export function externalLinksFeature({ bridge, links }: { bridge: MainBridge; links: ExternalLinks }): void {
  bridge.handle('openExternal', ({ url, browser }) => links.openLink(url, browser))
}

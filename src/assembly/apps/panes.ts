/** The apps shown beside chats, for engines and for the person's typed commands. */
import { appPanesFeature } from '../../features/apps/appPanes'
import { type AppPaneBroker, createAppPaneBroker } from '../../lib/apps/panes/appPaneBroker'
import type { Areas } from '..'

export function assembleAppPanes({ chat, security }: Areas): Pick<AppPaneBroker, 'call'> {
  const broker = createAppPaneBroker({ ownerOf: chat.ownership.editorOf })
  appPanesFeature({ bridge: security.bridge, isTrustedSender: security.isTrustedSender, broker })
  return broker
}

/** The windows' side of app panes. A pane ends with the document that registered it. */
import type { MainBridge } from '../../../bridge/main'
import type { AppPaneBroker } from '../../lib/apps/panes/appPaneBroker'
import { refuse } from '../../lib/base/answers'
import type { Page, PageMessage } from '../../lib/security/pages'
import type { PaneRequest } from '../../types'

/** The shell reports the start of a navigation only for another document. */
const DOCUMENT_ENDS = ['destroyed', 'render-process-gone', 'did-start-navigation'] as const

type WatchedPage = Page & { on(event: (typeof DOCUMENT_ENDS)[number], hear: () => void): void }

export interface AppPanesNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  broker: AppPaneBroker
}

export function appPanesFeature({ bridge, isTrustedSender, broker }: AppPanesNeeds): void {
  const watched = new WeakSet<Page>()

  bridge.handle('bindAppPane', (scope, message) => {
    if (!isTrustedSender(message)) return false
    const page = message.sender as WatchedPage
    const { id } = page
    if (!watched.has(page)) for (const event of DOCUMENT_ENDS) page.on(event, () => broker.unbind(id))
    watched.add(page)
    function send(request: PaneRequest): void {
      if (page.isDestroyed()) throw new Error('The page has gone.')
      bridge.push(page, 'onAppPaneAction', request)
    }
    return broker.bind({ id, send }, scope)
  })

  bridge.handle('appPaneCommand', (args, message) =>
    isTrustedSender(message)
      ? broker.call(args, { windowId: message.sender.id })
      : refuse('Untrusted window.'),
  )

  bridge.listen('replyAppPane', (reply, message) => {
    if (isTrustedSender(message)) broker.reply(message.sender.id, reply?.id, reply?.result)
  })
}

/** Runs in a page: an inbox is opened on its saved copy, and a key is held down through 2,000 mails. */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { normalizeInboxMessages } from '../../../src/lib/integrations/mail/inboxRows'
import { InboxScreen } from '../../../src/renderer/integrations/mail/InboxScreen'
import { createInbox } from '../../../src/renderer/integrations/mail/inbox'
import type { InboxBridge } from '../../../src/renderer/integrations/mail/inboxContext'
import '../../../src/renderer/look/theme.css'
import { TooltipProvider } from '../../../src/renderer/ui'
import { untilPainted } from './untilPainted'

const MAILS = 2000

const rows = Array.from({ length: MAILS }, (_, number) => ({
  id: `m${number}`,
  from: `Sender ${number} <sender${number}@example.com>`,
  subject: `Order ${number} is on its way`,
  snippet: 'It arrives tomorrow between nine and twelve. '.repeat(4),
  date: new Date(Date.now() - number * 3_600_000).toUTCString(),
}))
const saved = { ok: true, stale: true, messages: normalizeInboxMessages(rows, MAILS) }

async function measureInbox(): Promise<Record<'openings' | 'keys', number[]>> {
  const sheet = document.body.appendChild(document.createElement('main'))
  sheet.style.cssText = 'display: flex; height: 100vh'
  const root = createRoot(sheet)
  const bridge = { getGmailAccounts: () => new Promise(() => {}), getInboxSnapshot: async () => saved }

  const openings: number[] = []
  for (let key = 0; key < 5; key++) {
    const inbox = createInbox(
      bridge as unknown as InboxBridge,
      { projectId: '', businessId: '' },
      { email: '', isSignedIn: () => true },
    )
    await new Promise(shown => {
      inbox.state.subscribe(({ snapshot }) => snapshot && shown(snapshot))
      void inbox.refresh()
    })
    const screen = (
      <TooltipProvider>
        <InboxScreen key={key} inbox={inbox} />
      </TooltipProvider>
    )
    openings.push(await untilPainted(() => flushSync(() => root.render(screen))))
  }

  const press = () =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }))
  const keys: number[] = []
  while (keys.length < MAILS) keys.push(await untilPainted(() => flushSync(press)))
  if (!document.querySelector(`[data-inbox-selected][data-inbox-row="m${MAILS - 1}"]`))
    throw new Error('The last mail was not reached.')
  return { openings, keys }
}

Object.assign(window, { measureInbox })

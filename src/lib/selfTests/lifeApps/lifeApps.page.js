import { navButton, viewport } from '../frame/screen.page.js'
import { bodyText, buttonLabelled, judged, need, sleep } from '../frame/steps.page.js'
import { tryCalendar, tryDeskChat } from './calendar.page.js'
import { tryInbox } from './inbox.page.js'
import { appsLauncher, openLifeApp, soon } from './openApp.page.js'

export async function tryLifeApps() {
  const { bodyExcerpt: _, ...verdict } = await judged(0, async () => {
    await sleep(2500)
    await soon(() => navButton('apps') || appsLauncher() || buttonLabelled('Open profile menu'), 20_000)
    const sidebarAppsNavFound = navButton('apps') !== null
    const appsEntry = need(
      await openLifeApp('inbox'),
      'no boot path to the Inbox app (sidebar nav, Apps group, top-bar Apps launcher, profile-menu Apps all missing)',
      {
        sidebarAppsNavFound,
        navApps: navButton('apps') !== null,
        navCalendar: navButton('calendar') !== null,
        navInbox: navButton('inbox') !== null,
      },
    )
    return {
      appsEntry,
      sidebarAppsNavFound,
      ...(await tryInbox()),
      ...(await tryCalendar()),
      ...(await tryDeskChat()),
      viewport: viewport(),
    }
  })
  return verdict.ok ? verdict : { ...verdict, bodyExcerpt: bodyText().slice(0, 1800) }
}

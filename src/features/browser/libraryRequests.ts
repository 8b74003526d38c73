/** History and bookmarks, which all windows share. */
import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse } from '../../lib/base/answers'
import type { BrowserBookmarksStore } from '../../lib/browser/stores/bookmarksStore'
import type { ChromeBookmarks } from '../../lib/browser/stores/chromeBookmarks'
import type { BrowserHistoryStore } from '../../lib/browser/stores/historyStore'
import { type IsTrustedSender, trustedOnly } from '../../lib/security/trustedSender'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'

export interface LibraryRequestsNeeds {
  bridge: MainBridge
  isTrustedSender: IsTrustedSender
  history: BrowserHistoryStore
  bookmarks: BrowserBookmarksStore
  readChromeBookmarks(): Promise<ChromeBookmarks>
  logTelemetry: LogTelemetry
}

export function libraryRequestsFeature(needs: LibraryRequestsNeeds): void {
  const { bridge, history, bookmarks, readChromeBookmarks, logTelemetry } = needs
  const trusted = trustedOnly(needs.isTrustedSender)

  const withList = <Answer extends { ok: boolean }>(work: () => Promise<Answer>) =>
    answerOrRefuse(async () => ({ ...(await work()), bookmarks: await bookmarks.list() }))

  bridge.handle(
    'browserHistoryList',
    trusted(async ({ limit }) => ({ ok: true, entries: await history.list(limit) }), { entries: [] }),
  )
  bridge.handle(
    'browserBookmarksList',
    trusted(() => withList(() => bookmarks.seedBrowserBookmarks().then(() => ({ ok: true }))), {
      bookmarks: [],
    }),
  )
  bridge.handle(
    'browserBookmarksAdd',
    trusted(({ url, title }) =>
      withList(async () => {
        await bookmarks.seedBrowserBookmarks()
        const answer = await bookmarks.add({ url, title })
        if (answer.ok) logTelemetry('browser_bookmark', { ok: true, op: 'add' })
        return answer
      }),
    ),
  )
  bridge.handle(
    'browserBookmarksRemove',
    trusted(({ url }) =>
      withList(async () => {
        const ok = await bookmarks.remove(url)
        if (ok) logTelemetry('browser_bookmark', { ok, op: 'remove' })
        return { ok }
      }),
    ),
  )
  bridge.handle(
    'browserImportChromeBookmarks',
    trusted(
      async () => {
        const answer = await readChromeBookmarks()
        logTelemetry('browser_import_bookmarks', { ok: answer.ok, count: answer.bookmarks.length })
        return answer
      },
      { bookmarks: [] },
    ),
  )
}

/** What its owner can do with a published page: restrict it, take it down, see who came, and fetch its source back. */
import { resolve } from 'node:path'
import type { DocSourceAcknowledgement, DocStats, DocViewer } from '../../../types'
import { accountOwner } from '../../backend/accountOwner'
import type { ApiJsonOptions } from '../../backend/apiJson'
import { type Fields, hasText, listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import { signedOut } from '../renderedDocument'
import { createDocumentPages, IN_DOUBT } from './documentPages'
import type { PublishNeeds } from './publishDoc'
import { docAnalyticsUrl } from './shareUrls'
import { identityOf, isNewer, pageRoute, readWebCopy } from './webCopy'

interface PublishedPage {
  link: Fields
  isInDoubt?: boolean
  changeLink(work: (link: Fields) => Fields): Promise<unknown>
  /** Calls a route below the page's own. */
  ask(route: string, options: ApiJsonOptions): Promise<Fields>
}

export function createPublishedPages(needs: PublishNeeds) {
  const { apiJson, getConfigPayloadAsync, readDocument, sharedCopies } = needs
  const pages = createDocumentPages(needs)

  async function find(path: string) {
    const config = await getConfigPayloadAsync({ includeCli: false })
    const { backendUrl, authToken: token } = config
    return { backendUrl, token, ...(await pages.find(path, token ? accountOwner(config) : undefined)) }
  }

  /** Only a page that is live, as far as we know, has a `url`. */
  async function withPage<const Answer>(
    sourcePath: unknown,
    needed: 'url' | 'shareToken',
    work: (page: PublishedPage) => Promise<Answer>,
  ) {
    const path = pathOf(sourcePath)
    const { backendUrl, token, at, page: link, isInDoubt } = await find(path)
    if (!token) return signedOut('Sign in to Nuvro.')
    if (!link[needed]) throw new Error('This doc is not published.')
    const base = pageRoute(identityOf(link))
    return work({
      link,
      isInDoubt,
      changeLink: change => pages.change(at, link, change),
      ask: (route, options) => apiJson(backendUrl, base + route, { ...options, token }).then(recordOf),
    })
  }

  return {
    async page(sourcePath?: string) {
      const { backendUrl, page } = await find(pathOf(sourcePath))
      // A window that sent a `false` which nobody chose could open a page that another window has just restricted.
      const [url, requireAuth] = [textOf(page.url), page.requireAuth ? true : undefined]
      const analyticsUrl = docAnalyticsUrl(backendUrl, textOf(page.shareToken))
      return { ok: true, url, analyticsUrl, requireAuth } as const
    },

    update: (request: { sourcePath?: string; isPublished?: boolean; requireAuth?: boolean }) =>
      withPage(request.sourcePath, 'url', async ({ isInDoubt, changeLink, ask }) => {
        const [isPublished, requireAuth] = [flagOf(request.isPublished), flagOf(request.requireAuth)]
        if ((isPublished ?? requireAuth) === undefined) throw new Error('nothing to change')
        if (isInDoubt && requireAuth !== undefined) return IN_DOUBT
        const body = { is_published: isPublished, require_auth: requireAuth }
        await ask('', { method: 'PATCH', body, timeoutMs: 30_000 })
        await changeLink(link => ({
          ...link,
          url: isPublished === false ? undefined : link.url,
          requireAuth: requireAuth ?? link.requireAuth,
        }))
          // The backend decides; this is only a note.
          .catch(() => {})
        return { ok: true }
      }),

    analytics: (sourcePath?: string) =>
      withPage(sourcePath, 'url', async ({ ask }) => {
        const halves = await Promise.allSettled(
          ['/analytics', '/users'].map(route => ask(route, { timeoutMs: 15_000 })),
        )
        // One half is worth showing without the other.
        const answers = halves.flatMap(half => (half.status === 'fulfilled' ? half.value : []))
        if (!answers.length) throw (halves[0] as PromiseRejectedResult).reason
        const { users, ...totals }: Fields = Object.assign({}, ...answers)
        return { ok: true, ...statsOf(totals, users), lastViewAt: textOf(totals.last_view_at) || null }
      }),

    source: (sourcePath?: string) =>
      withPage(sourcePath, 'shareToken', async ({ link, isInDoubt, ask }) => {
        if (isInDoubt) return IN_DOUBT
        const web = await readWebCopy(ask)
        if (!web) throw new Error('No editable source stored for this doc.')
        const { text: sourceMd, updatedAt } = web
        const [identity, localStamp] = [identityOf(link), textOf(link.updatedAt)]
        return { ok: true, sourceMd, updatedAt, serverNewer: isNewer(web, link), identity, localStamp }
      }),

    /** Moves the sync stamp, if exactly the pulled text is on disk and the page is still the one it came from. */
    async acknowledge(sourcePath: unknown, pulled: DocSourceAcknowledgement) {
      const path = pathOf(sourcePath)
      const { sourceMd, updatedAt, identity, localStamp } = pulled
      if (typeof sourceMd !== 'string' || Number.isNaN(Date.parse(textOf(updatedAt))))
        throw new Error('Invalid source acknowledgement.')
      if ((await readDocument(path)) !== sourceMd)
        throw new Error('The local file changed before sync confirmation.')
      const { at, page } = await find(path)
      await pages.change(at, page, link => {
        if (!identity || identityOf(link) !== identity || textOf(link.updatedAt) !== localStamp)
          throw new Error('The publication changed before sync confirmation.')
        return { ...link, updatedAt }
      })
      await sharedCopies.noteSeen(textOf(page.shareToken), sourceMd)
      return { ok: true } as const
    },
  }
}

function pathOf(sourcePath: unknown): string {
  if (!hasText(sourcePath)) throw new Error('no doc')
  return resolve(sourcePath)
}

const flagOf = (value: unknown) => (typeof value === 'boolean' ? value : undefined)

const statsOf = (totals: Fields, users: unknown): DocStats => ({
  views: numberOf(totals.views) ?? 0,
  uniqueVisitors: numberOf(totals.unique_visitors) ?? 0,
  signedInCount: numberOf(totals.signed_in_count) ?? 0,
  viewers: listOf(users).map(recordOf).map(viewerOf),
})

const viewerOf = (user: Fields): DocViewer => ({
  email: textOf(user.email) || null,
  firstSeen: textOf(user.first_seen_at) || null,
  lastSeen: textOf(user.last_seen_at) || null,
  viewCount: numberOf(user.view_count),
  signedIn: Boolean(user.user_id),
})

/** Puts a document on the web. It has one link for good: publishing it again updates the same page. */
import { resolve } from 'node:path'
import type { PublishDocAnswer, PublishDocRequest } from '../../../types'
import type { GetConfigPayload } from '../../account/configuration'
import { accountOwner } from '../../backend/accountOwner'
import { statusOfError } from '../../backend/apiCallTelemetry'
import type { ApiJson } from '../../backend/apiJson'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { type Fields, firstText, hasText, recordOf, textOf } from '../../base/json/fields'
import { checkRenderedHtml, documentName, signedOut } from '../renderedDocument'
import type { SharedCopies } from '../sharedCopies'
import { createDocumentPages, type DocumentPagesNeeds, IN_DOUBT } from './documentPages'
import { docAnalyticsUrl, publicDocUrl } from './shareUrls'
import { type AskPage, identityOf, isNewer, pageRoute, readWebCopy } from './webCopy'

const LARGEST_SOURCE_BYTES = 2_000_000
/** After any other failure the page may well be there, and a post without its token would make a second one. */
const TOKEN_REJECTED = new Set([400, 403, 404, 409, 410, 422])

export interface PublishNeeds extends DocumentPagesNeeds {
  apiJson: ApiJson
  getConfigPayloadAsync: GetConfigPayload
  /** By the page's token. */
  sharedCopies: SharedCopies
}

export function createPublishDoc(needs: PublishNeeds) {
  const { apiJson, getConfigPayloadAsync, store, sharedCopies } = needs
  const pages = createDocumentPages(needs)
  /** Two windows that publish one new document at a time must not make two pages. */
  const inTurn = createKeyedQueue()

  async function publish(request: PublishDocRequest, path: string): Promise<PublishDocAnswer> {
    const { html, suggestedName, sourceMd } = request
    checkRenderedHtml(html)
    const config = await getConfigPayloadAsync({ includeCli: false })
    const { backendUrl, authToken: token } = config
    if (!token) return signedOut('Sign in to Nuvro to publish.')

    const sourceFits = typeof sourceMd === 'string' && Buffer.byteLength(sourceMd) <= LARGEST_SOURCE_BYTES
    const source = sourceFits ? sourceMd : undefined
    const post = (shareToken: string) =>
      apiJson(backendUrl, '/api/apps/deck-share', {
        method: 'POST',
        token,
        timeoutMs: 60_000,
        body: {
          name: documentName(suggestedName),
          html,
          require_auth: requireAuth,
          source_md: source,
          share_token: shareToken || undefined,
        },
      }).then(recordOf)

    const owner = accountOwner(config)
    const { page: found, isInDoubt = await pages.isNamedTwice(path, found) } = await pages.find(path, owner)
    const whoReads = request.requireAuth ?? found.requireAuth
    const requireAuth = Boolean(whoReads)
    if (isInDoubt && request.isItsPage === undefined) return IN_DOUBT
    const page = isInDoubt && !request.isItsPage ? {} : found
    // Some programs replace the document each day. The person isn't asked each time.
    if (isInDoubt && request.isItsPage) await pages.claim(path, page, { isSettled: true })
    if (page.shareToken && whoReads === undefined)
      return { ok: false, status: 'readers_unknown', error: 'Who may open its page isn’t known here.' }
    const ask: AskPage = (route, options) =>
      apiJson(backendUrl, pageRoute(identityOf(page)) + route, { ...options, token })
    const changed = identityOf(page) && (await changeOnTheWeb(request, path, page, ask))
    if (changed) {
      // A pull takes the page's name out of the document.
      await pages.claim(path, page)
      return changed
    }

    const { answer, reused } = await postToItsPage(post, textOf(page.shareToken), Boolean(page.url))
    const shareToken = tokenOf(answer) || reused
    if (!shareToken) throw new Error(textOf(answer.error) || 'Publish did not return a link.')

    const url = publicDocUrl(backendUrl, shareToken)
    const appId = String(answer.id || recordOf(answer.app).id || textOf(page.appId))
    // Noting it may fail: the page is live, and the document gets its token too.
    if (path) {
      const updatedAt = new Date().toISOString()
      const file = (await store.fileAt(path)) ?? page.file
      const link = { shareToken, appId, url, requireAuth, updatedAt, owner, file }
      await pages.change(path, page, latest => ({ ...latest, ...link })).catch(() => {})
      await sharedCopies.noteSeen(shareToken, source)
    }
    const analyticsUrl = docAnalyticsUrl(backendUrl, shareToken)
    return { ok: true, shareToken, url, analyticsUrl, requireAuth, mode: reused ? 'updated' : 'published' }
  }

  /** The refusal to replace a text that was written on the web, unless the person has agreed to that. */
  async function changeOnTheWeb(request: PublishDocRequest, path: string, page: Fields, ask: AskPage) {
    const web = await readWebCopy(ask).catch(unlessTokenRejected)
    const unseen =
      web &&
      (await sharedCopies.unseenText({
        copy: textOf(page.shareToken),
        theirs: web.text,
        ours: request.sourceMd,
        agreedTo: request.replaces,
        path,
        isKnown: Boolean(page.updatedAt) && !isNewer(web, page),
      }))
    if (!unseen) return
    const error = 'It was changed on the web. Pull it first, or replace it.'
    return { ok: false, status: 'changed_elsewhere', error, unseen, changedAt: web.updatedAt } as const
  }

  return function publishDoc(request: PublishDocRequest): Promise<PublishDocAnswer> {
    const path = hasText(request.sourcePath) ? resolve(request.sourcePath) : ''
    return inTurn(path, () => publish(request, path))
  }
}

/** A token in the front matter may be somebody else's, or that of a page which is gone. Then a new page is made. */
async function postToItsPage(post: (token: string) => Promise<Fields>, token: string, isRemembered: boolean) {
  if (token && !isRemembered) {
    const answer = recordOf(await post(token).catch(unlessTokenRejected))
    return tokenOf(answer) ? { answer, reused: token } : { answer: await post(''), reused: '' }
  }
  return { answer: await post(token), reused: token }
}

function unlessTokenRejected(error: unknown): undefined {
  if (!TOKEN_REJECTED.has(statusOfError(error))) throw error
}

const tokenOf = (answer: Fields): string =>
  firstText(answer, ['share_token', 'shareToken']) ||
  textOf(recordOf(answer.app).share_token) ||
  textOf(answer.token)

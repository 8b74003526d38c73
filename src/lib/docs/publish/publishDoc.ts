/** Puts a document on the web. It has one link for good: publishing it again updates the same page. */
import { resolve } from 'node:path'
import type { PublishDocAnswer, PublishDocRequest } from '../../../types'
import type { GetConfigPayload } from '../../account/configuration'
import { accountOwner } from '../../backend/accountOwner'
import { statusOfError } from '../../backend/apiCallTelemetry'
import type { ApiJson } from '../../backend/apiJson'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { type Fields, firstText, hasText, recordOf, textOf } from '../../base/json/fields'
import type { LinkFile } from '../linkFile'
import { checkRenderedHtml, documentName, signedOut } from '../renderedDocument'
import { readFrontMatterShareToken } from './shareToken'
import { docAnalyticsUrl, publicDocUrl } from './shareUrls'

const LARGEST_SOURCE_BYTES = 2_000_000
/** After any other failure the page may well be there, and a post without its token would make a second one. */
const TOKEN_REJECTED = new Set([400, 403, 404, 409, 410, 422])

export interface PublishNeeds {
  apiJson: ApiJson
  getConfigPayloadAsync: GetConfigPayload
  /** By the document's path. */
  links: LinkFile
  readDocument: (path: string) => Promise<string>
}

export function createPublishDoc({ apiJson, getConfigPayloadAsync, links, readDocument }: PublishNeeds) {
  /** Two windows that publish one new document at a time must not make two pages. */
  const inTurn = createKeyedQueue()

  async function publish(request: PublishDocRequest, path: string): Promise<PublishDocAnswer> {
    const { html, suggestedName, sourceMd } = request
    const requireAuth = Boolean(request.requireAuth)
    checkRenderedHtml(html)
    const config = await getConfigPayloadAsync({ includeCli: false })
    const { backendUrl, authToken } = config
    if (!authToken) return signedOut('Sign in to Nuvro to publish.')

    const sourceFits = typeof sourceMd === 'string' && Buffer.byteLength(sourceMd) <= LARGEST_SOURCE_BYTES
    const post = (shareToken: string) =>
      apiJson(backendUrl, '/api/apps/deck-share', {
        method: 'POST',
        token: authToken,
        timeoutMs: 60_000,
        body: {
          name: documentName(suggestedName),
          html,
          require_auth: requireAuth,
          source_md: sourceFits ? sourceMd : undefined,
          share_token: shareToken || undefined,
        },
      }).then(recordOf)

    const owner = accountOwner(config)
    const saved = await links.read(path)
    // Somebody else's page can't be updated: this person gets one of their own.
    const known = (saved.owner ?? owner) === owner ? saved : {}
    const { answer, reused } = await postToItsPage(post, textOf(known.shareToken), path)
    const shareToken = tokenOf(answer) || reused
    if (!shareToken) throw new Error(textOf(answer.error) || 'Publish did not return a link.')

    const url = publicDocUrl(backendUrl, shareToken)
    const appId = String(answer.id || recordOf(answer.app).id || textOf(known.appId))
    const link = { shareToken, appId, url, requireAuth, updatedAt: new Date().toISOString(), owner }
    // The page is live either way, and its token goes into the front matter too.
    if (path) await links.change(path, () => link).catch(() => {})
    const analyticsUrl = docAnalyticsUrl(backendUrl, shareToken)
    return { ok: true, shareToken, url, analyticsUrl, requireAuth, mode: reused ? 'updated' : 'published' }
  }

  /** A token in the front matter may be somebody else's, or that of a page which is gone. Then a new page is made. */
  async function postToItsPage(post: (token: string) => Promise<Fields>, remembered: string, path: string) {
    const carried = path && !remembered && readFrontMatterShareToken(await readDocument(path).catch(() => ''))
    if (carried) {
      const answer = await post(carried).catch(error => {
        if (TOKEN_REJECTED.has(statusOfError(error))) return {}
        throw error
      })
      if (tokenOf(answer)) return { answer: recordOf(answer), reused: carried }
    }
    return { answer: await post(remembered), reused: remembered }
  }

  return function publishDoc(request: PublishDocRequest): Promise<PublishDocAnswer> {
    const path = hasText(request.sourcePath) ? resolve(request.sourcePath) : ''
    return inTurn(path, () => publish(request, path))
  }
}

const tokenOf = (answer: Fields): string =>
  firstText(answer, ['share_token', 'shareToken']) ||
  textOf(recordOf(answer.app).share_token) ||
  textOf(answer.token)

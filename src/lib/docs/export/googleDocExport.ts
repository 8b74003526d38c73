/**
 * A document as a Google Doc. Later exports update that same Doc; one that was deleted in Drive is made anew. Nobody
 * here can see whether others have written in it, so the window asks before an update.
 */
import { resolve } from 'node:path'
import type { GoogleDocAnswer, GoogleDocRequest } from '../../../types'
import type { GetConfigPayload } from '../../account/configuration'
import { statusOfError } from '../../backend/apiCallTelemetry'
import type { GoogleApiJson } from '../../backend/apiJson'
import { refuse } from '../../base/answers'
import { messageOf } from '../../base/errors'
import { type Fields, hasText, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import type { LinkFile } from '../linkFile'
import { checkRenderedHtml, documentName, signedOut } from '../renderedDocument'

const FILES = '/api/integrations/google-drive/files'
const GOOGLE_DOC_TYPE = 'application/vnd.google-apps.document'
const GONE = /\b(?:404|410)\b|not ?found|no longer|does not exist|trashed/i

export interface GoogleDocExportNeeds {
  googleApiJson: GoogleApiJson
  getConfigPayloadAsync: GetConfigPayload
  links: LinkFile
}

export function createGoogleDocExport({ googleApiJson, getConfigPayloadAsync, links }: GoogleDocExportNeeds) {
  return async function exportGoogleDoc(
    request: GoogleDocRequest,
    businessId = '',
  ): Promise<GoogleDocAnswer> {
    checkRenderedHtml(request.html, 'This doc is empty.')
    const { backendUrl, authToken: token } = await getConfigPayloadAsync({ includeCli: false })
    if (!token) return signedOut('Sign in to Nuvro to export to a Google Doc.')

    const accountId = trimmedTextOf(request.accountId)
    const content = { content: request.html, mime_type: GOOGLE_DOC_TYPE, account_id: accountId || undefined }
    const upload = (method: string, route: string, body: Fields) =>
      googleApiJson(backendUrl, route, { method, body, token, businessId, timeoutMs: 60_000 }).then(idOf)
    const update = (id: string) =>
      upload('PUT', `${FILES}/${encodeURIComponent(id)}`, content).then(
        answered => answered || id,
        error => (isGone(error) ? '' : Promise.reject(error)),
      )

    const key = keyOf(request.sourcePath, businessId, accountId)
    const { id: known, link: knownLink, updatedAt } = await links.read(key)
    const remembered = textOf(known)
    if (remembered && request.asksFirst)
      return {
        ok: false,
        status: 'replaces_doc',
        error: 'It would replace the text of its Google Doc.',
        link: textOf(knownLink),
        updatedAt: textOf(updatedAt),
      }
    try {
      const updated = remembered && (await update(remembered))
      const id =
        updated || (await upload('POST', FILES, { name: documentName(request.suggestedName), ...content }))
      if (!id) return refuse('Drive did not return a document id.')
      const link = `https://docs.google.com/document/d/${id}/edit`
      // The export has succeeded.
      if (key) await links.write(key, { id, link, updatedAt: new Date().toISOString() }).catch(() => {})
      return { ok: true, id, link, mode: updated ? 'updated' : remembered ? 'recreated' : 'created' }
    } catch (error) {
      return refusalFor(error)
    }
  }
}

/** The document's Doc for this business and account. Empty for a text without a file. */
function keyOf(sourcePath: unknown, businessId: string, accountId: string): string {
  if (!hasText(sourcePath)) return ''
  const path = resolve(sourcePath)
  return businessId || accountId ? JSON.stringify([path, businessId, accountId]) : path
}

const idOf = (answer: unknown): string => textOf(recordOf(answer).id || recordOf(recordOf(answer).file).id)

const isGone = (error: unknown) => [404, 410].includes(statusOfError(error)) || GONE.test(messageOf(error))

/** The server's own words never reach the window. */
function refusalFor(error: unknown): GoogleDocAnswer {
  const message = messageOf(error)
  if (/drive/i.test(message) && /not connected|reconnect/i.test(message))
    return { ok: false, status: 'drive_not_connected', error: 'Google Drive is not connected.' }
  if (statusOfError(error) === 401) return signedOut('Session expired. Sign in again.')
  return refuse('Could not make the Google Doc. Try again.')
}

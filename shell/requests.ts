/**
 * Stands between a page and what it loads: a page on disk reads its own folder and no other, it leaves its address
 * only when the application lets it, and documents arrive with the headers that the application gives them.
 */
import { dirname, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from './browser/protocolPipe'
import type { ResponseHeaders } from './session'

export interface RequestRules {
  /** Whether the main frame may go to an address to which the main process didn't send it. */
  mayGo(url: string, redirected: boolean): boolean
  headersFor(url: string, statusCode: number, headers: ResponseHeaders): Promise<ResponseHeaders>
  /** The main frame's document can't be had. */
  failed(reason: Protocol.Network.ErrorReason): void
}

export interface Requests {
  /** Whether it is on its way to where the main process sent it. */
  sending(): boolean
  /** The main process sends the main frame to this address. */
  sent(url: string): void
  /** The main frame shows a new document. */
  arrived(): void
}

type Paused = Protocol.Fetch.RequestPausedEvent

export function watchRequests(page: ProtocolSession, mainFrame: string, rules: RequestRules): Requests {
  let sending = false
  /** The folder of the page that the main process loaded from disk. */
  let folder = ''

  void page.send('Fetch.enable', {
    patterns: [
      { urlPattern: 'file://*', requestStage: 'Request' },
      { urlPattern: '*', resourceType: 'Document', requestStage: 'Request' },
      { urlPattern: '*', resourceType: 'Document', requestStage: 'Response' },
    ],
  })
  page.on('Fetch.requestPaused', paused => {
    const answered = paused.responseStatusCode ?? paused.responseErrorReason
    const { requestId } = paused
    void (answered === undefined ? asked(paused) : received(paused))
      // What can't be judged is refused, or the page would wait for it forever.
      .catch(() => page.send('Fetch.failRequest', { requestId, errorReason: 'Failed' }))
      // The page has closed or moved on meanwhile; nobody waits.
      .catch(() => {})
  })

  return {
    sending: () => sending,
    sent(url) {
      sending = true
      folder = url.startsWith('file:') ? dirname(fileURLToPath(url)) : ''
    },
    arrived() {
      sending = false
    },
  }

  async function asked({ requestId, request: { url }, resourceType, frameId, redirectedRequestId }: Paused) {
    const leaves = resourceType === 'Document' && frameId === mainFrame
    if (leaves && (redirectedRequestId || !sending) && !rules.mayGo(url, Boolean(redirectedRequestId)))
      return page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    // Pictures are shown from wherever they lie, as the application's content policy says.
    if (url.startsWith('file:') && resourceType !== 'Image' && !inFolder(url))
      return page.send('Fetch.failRequest', { requestId, errorReason: 'AccessDenied' })
    return page.send('Fetch.continueRequest', { requestId })
  }

  async function received(paused: Paused) {
    const {
      requestId,
      request,
      frameId,
      responseStatusCode,
      responseErrorReason,
      responseHeaders = [],
    } = paused
    if (responseErrorReason || !responseStatusCode) {
      if (frameId === mainFrame) rules.failed(responseErrorReason ?? 'Failed')
      return page.send('Fetch.continueResponse', { requestId })
    }
    const headers: ResponseHeaders = {}
    for (const { name, value } of responseHeaders) headers[name] = [...(headers[name] ?? []), value]
    const given = await rules.headersFor(request.url, responseStatusCode, headers)
    return page.send('Fetch.continueResponse', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: Object.entries(given).flatMap(([name, values]) =>
        values.map(value => ({ name, value })),
      ),
    })
  }

  function inFolder(url: string): boolean {
    return folder !== '' && fileURLToPath(url).startsWith(folder + sep)
  }
}

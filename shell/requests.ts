/**
 * Checks everything that a page loads. The page can go to another address only if the application allows it. Its
 * session may refuse or redirect any request. Documents get the headers that the application gives them. And if a
 * server wants a name and a password first, the person is asked for them here.
 */
import { readFile, stat } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { isDeepStrictEqual } from 'node:util'
import type { Protocol } from 'devtools-protocol'
import { PICTURE_ORIGIN } from './addresses'
import type { FirstRequest } from './browser/popUps'
import type { ProtocolSession } from './browser/protocolPipe'
import type { Credentials, SignInQuestion } from './dialog/signInQuestion'
import { mediaType } from './mediaType'
import type { OnBeforeRequestDetails, RequestVerdict, ResponseHeaders } from './session'

export interface RequestRules {
  /** Whether the main frame may go to an address. */
  mayGo(url: string, redirected: boolean): boolean
  /** Decides about a request. If missing, only documents are held back. */
  judge?(request: Omit<OnBeforeRequestDetails, 'webContentsId'>): Promise<RequestVerdict>
  headersFor(url: string, statusCode: number, headers: ResponseHeaders): Promise<ResponseHeaders>
  /** Called before a document gets other headers, and loses the address it came from. */
  replacing(url: string): Promise<unknown>
  /** Whether the page may show pictures from the disk. */
  showsPictures: boolean
  /** Returns undefined if the person gives no name and password. */
  signIn(question: SignInQuestion): Promise<Credentials | undefined>
  /** The request of a pop-up that was held back before the pop-up became a view. */
  readonly firstRequest?: FirstRequest
  /** The main frame's document can't be loaded. */
  failed(reason: Protocol.Network.ErrorReason): void
}

type Paused = Protocol.Fetch.RequestPausedEvent
type Locked = Protocol.Fetch.AuthRequiredEvent

const LARGEST_PICTURE = 64 * 1024 * 1024

export function watchRequests(
  page: ProtocolSession,
  mainFrame: string,
  rules: RequestRules,
): Promise<unknown> {
  page.on('Fetch.requestPaused', paused => {
    const answered = paused.responseStatusCode ?? paused.responseErrorReason
    const { requestId } = paused
    void (answered === undefined ? asked(paused) : received(paused))
      // If deciding fails, the request is refused, or the page would wait for ever.
      .catch(() => page.send('Fetch.failRequest', { requestId, errorReason: 'Failed' }))
      // If this fails, the page has closed or moved on meanwhile.
      .catch(() => {})
  })
  /** For each frame, what ends the latest question about its document. */
  const questions = new Map<string, AbortController>()
  function endQuestion(frameId: string) {
    questions.get(frameId)?.abort()
    questions.delete(frameId)
  }
  page.on('Page.frameStoppedLoading', ({ frameId }) => endQuestion(frameId))
  page.on('Fetch.authRequired', async locked => {
    const given = await signIn(locked).catch(() => undefined)
    const authChallengeResponse = given
      ? ({ response: 'ProvideCredentials', ...given } as const)
      : ({ response: 'CancelAuth' } as const)
    const { requestId } = locked
    page.send('Fetch.continueWithAuth', { requestId, authChallengeResponse }).catch(() => {})
  })
  return page.send('Fetch.enable', {
    // Without this, the browser itself asks for the password, in a dialog that blocks the whole window.
    handleAuthRequests: true,
    patterns: [
      { urlPattern: `${PICTURE_ORIGIN}/*`, requestStage: 'Request' },
      { urlPattern: '*', resourceType: rules.judge ? undefined : 'Document', requestStage: 'Request' },
      { urlPattern: '*', resourceType: 'Document', requestStage: 'Response' },
    ],
  })

  async function asked({ requestId, request, resourceType, frameId, redirectedRequestId }: Paused) {
    const { url, method } = request
    const kind = resourceType !== 'Document' ? 'other' : frameId === mainFrame ? 'mainFrame' : 'subFrame'
    if (kind !== 'other') endQuestion(frameId)
    const refuse = (errorReason: Protocol.Network.ErrorReason) => {
      if (kind === 'mainFrame') rules.failed(errorReason)
      return page.send('Fetch.failRequest', { requestId, errorReason })
    }
    if (kind === 'mainFrame' && !rules.mayGo(url, Boolean(redirectedRequestId))) return refuse('Aborted')
    if (url.startsWith(`${PICTURE_ORIGIN}/`))
      return resourceType === 'Image' && rules.showsPictures
        ? showPicture(requestId, url)
        : refuse('AccessDenied')
    const { cancel, redirectURL } = (await rules.judge?.({ url, method, resourceType: kind })) ?? {}
    if (cancel) return refuse('BlockedByClient')
    const { firstRequest } = rules
    const isHeldOne = kind === 'mainFrame' && !redirectedRequestId && url === firstRequest?.url
    if (!redirectURL)
      return page.send('Fetch.continueRequest', {
        requestId,
        ...(isHeldOne && sameAs(firstRequest, request)),
      })
    const responseHeaders = [{ name: 'Location', value: redirectURL }]
    return page.send('Fetch.fulfillRequest', { requestId, responseCode: 307, responseHeaders })
  }

  /**
   * Asks the person to sign in, but only if a document needs it. Pictures and scripts are refused, which the page can
   * see, and it can ask by itself.
   */
  async function signIn({ resourceType, frameId, authChallenge }: Locked) {
    if (resourceType !== 'Document') return
    const isAgain = questions.has(frameId)
    const over = new AbortController()
    questions.set(frameId, over)
    const { source, origin } = authChallenge
    return rules.signIn({ origin, isProxy: source === 'Proxy', isAgain, over: over.signal })
  }

  async function showPicture(requestId: string, url: string) {
    const file = fileURLToPath(`file://${new URL(url).pathname}`)
    const facts = await stat(file)
    if (!facts.isFile() || facts.size > LARGEST_PICTURE) throw new Error('This is no picture.')
    return page.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: 200,
      responseHeaders: [{ name: 'Content-Type', value: mediaType(file) }],
      body: await readFile(file, 'base64'),
    })
  }

  /**
   * Returns what makes a request the same as a pop-up's first one: the form's fields, the page that sent it, and only
   * the cookies that this page could have sent.
   */
  function sameAs({ method, postDataEntries, headers }: FirstRequest, { headers: own }: FirstRequest) {
    const parts = postDataEntries?.map(({ bytes = '' }) => Buffer.from(bytes, 'base64'))
    const { Cookie: _, ...others } = own
    return {
      method,
      postData: parts && Buffer.concat(parts).toString('base64'),
      headers: Object.entries({ ...headers, ...others }).map(([name, value]) => ({ name, value })),
    }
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
    const wasAsked = questions.has(frameId)
    if (responseErrorReason || !responseStatusCode) {
      // If the person takes long to answer, the server's page for those who don't sign in can no longer be read.
      const errorReason = wasAsked ? 'AccessDenied' : (responseErrorReason ?? 'Failed')
      if (frameId === mainFrame) rules.failed(errorReason)
      return wasAsked
        ? page.send('Fetch.failRequest', { requestId, errorReason })
        : page.send('Fetch.continueRequest', { requestId })
    }
    const headers: ResponseHeaders = {}
    for (const { name, value } of responseHeaders) headers[name] = [...(headers[name] ?? []), value]
    const given = await rules.headersFor(request.url, responseStatusCode, structuredClone(headers))
    // With this header, the browser itself would ask once more.
    if (wasAsked)
      for (const name of Object.keys(given)) if (/^(www|proxy)-authenticate$/i.test(name)) delete given[name]
    const isRedirect = responseStatusCode >= 300 && responseStatusCode < 400
    if (isRedirect || isDeepStrictEqual(given, headers))
      return page.send('Fetch.continueRequest', { requestId })
    // The browser has already read the original response's policy. It accepts another one only in a response that we
    // make.
    const [{ body, base64Encoded }] = await Promise.all([
      page.send('Fetch.getResponseBody', { requestId }),
      rules.replacing(request.url),
    ])
    return page.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: Object.entries(given).flatMap(([name, values]) =>
        values.map(value => ({ name, value })),
      ),
      body: base64Encoded ? body : Buffer.from(body).toString('base64'),
    })
  }
}

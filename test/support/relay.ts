/**
 * Stands between Playwright and the browser. Playwright knows neither views nor the app windows that host them, so here
 * both pass for pages, and a command that would do the wrong thing to one of them is changed.
 */
import { once } from 'node:events'
import type { Protocol } from 'devtools-protocol'
import type { ConnectOverCDPTransport } from 'playwright-core'
import { WebSocket } from 'ws'

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: { sessionId?: string; targetId?: string; targetInfo?: Protocol.Target.TargetInfo }
}

/** Playwright counts its commands from 1, and gets no answer to ours. */
const OWN_COMMAND = 2 ** 30

export async function openRelay(address: string): Promise<ConnectOverCDPTransport> {
  // Playwright has to act on a message before the next comes.
  const socket = new WebSocket(address, {
    allowSynchronousEvents: false,
    perMessageDeflate: false,
    maxPayload: 0,
  })
  await once(socket, 'open')
  /** The host of each page that Playwright knows. Only views have one. */
  const hostOfView = new Map<string, string | undefined>()
  const viewSessions = new Set<string | undefined>()
  const pass = (message: object) => socket.send(JSON.stringify(message))
  let lastOwn = OWN_COMMAND

  const relay: ConnectOverCDPTransport = {
    send(message: Message) {
      const { method, params, sessionId } = message
      // It can have closed before Playwright listened, which would wait 30 seconds for an answer.
      if (socket.readyState === WebSocket.CLOSED) return void setImmediate(() => relay.onclose?.())
      if (method === 'Page.reload' && viewSessions.has(sessionId))
        return pass({ ...message, method: 'Runtime.evaluate', params: { expression: 'location.reload()' } })
      // Auto-attach would miss the views, and get lost in a window without a document.
      if (method === 'Target.setAutoAttach' && !sessionId)
        return pass({ ...message, method: 'Target.setDiscoverTargets', params: { discover: true } })
      const host = method === 'Target.closeTarget' && hostOfView.get(params?.targetId ?? '')
      pass(host ? { ...message, params: { targetId: host } } : message)
    },
    close: () => socket.close(),
  }

  socket.on('error', () => socket.terminate())
  socket.on('close', () => relay.onclose?.())
  socket.on('message', data => {
    // A host's title begins with a character that can't be seen.
    const message = JSON.parse(String(data).replaceAll('"\\u2060', '"')) as Message
    const { id = 0, method, params, sessionId } = message
    if (id > OWN_COMMAND) return
    const target = params?.targetInfo
    const isNews = method === 'Target.targetCreated' || method === 'Target.targetInfoChanged'
    if (isNews && target && stands(target) && !hostOfView.has(target.targetId)) {
      hostOfView.set(target.targetId, target.type === 'webview' ? target.parentId : undefined)
      pass({
        id: ++lastOwn,
        method: 'Target.attachToTarget',
        params: { targetId: target.targetId, flatten: true },
      })
    }
    if (method === 'Target.attachedToTarget' && target && !sessionId) {
      if (target.type === 'webview') viewSessions.add(params.sessionId)
      if (['webview', 'app'].includes(target.type)) target.type = 'page'
    }
    relay.onmessage?.(message)
  })
  return relay
}

function stands({ type, url, title }: Protocol.Target.TargetInfo): boolean {
  if (type === 'webview') return url !== '' && !url.includes('#opening-')
  return type === 'app' || (type === 'page' && title !== '' && !url.startsWith('isolated-app:'))
}

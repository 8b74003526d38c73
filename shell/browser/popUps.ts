/**
 * What pages have opened and nobody has taken over yet. Each sets out for its address before anything can be prepared in
 * it. That request is held back, and its view makes it again: a server that hears it twice would find a link used up
 * that opens once, and a form's answer belongs to what the form has sent.
 */
import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from './protocolPipe'
import { gone } from './targets'

export type PopUps = ReturnType<typeof followPopUps>

/** Where a pop-up wanted to go, and with what. */
export type FirstRequest = Protocol.Network.Request

interface Waiting {
  opener: string
  hasOpener: boolean
  isTaken: boolean
  /** The latest: its opener may have sent it on. */
  request?: FirstRequest
}

export function followPopUps(browser: ProtocolSession) {
  const waiting = new Map<string, Waiting>()
  let holding: Promise<unknown> | undefined

  browser.on('Target.targetCreated', ({ targetInfo: { type, openerId, targetId, canAccessOpener } }) => {
    if (type === 'other' && openerId)
      waiting.set(targetId, { opener: openerId, hasOpener: canAccessOpener, isTaken: false })
  })
  browser.on('Target.targetDestroyed', ({ targetId }) => waiting.delete(targetId))
  browser.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
    const popUp = waiting.get(frameId)
    if (popUp) popUp.request = request
    const answered = popUp
      ? browser.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : browser.send('Fetch.continueRequest', { requestId })
    answered.catch(gone)
  })

  return {
    /** Every document of the browser passes here from then on, so this waits for the first page that can open one. */
    hold(): Promise<unknown> {
      holding ??= browser.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] })
      return holding
    },
    /** Nothing when there are several: nobody tells which is meant, and the rules of one would hold for another. */
    take(opener: string): string | undefined {
      const [found, another] = [...waiting].filter(([, popUp]) => popUp.opener === opener && !popUp.isTaken)
      if (!found || another) return undefined
      found[1].isTaken = true
      return found[0]
    },
    /** From now on its requests are its own. */
    release(targetId: string): Pick<Waiting, 'hasOpener' | 'request'> {
      const { hasOpener = false, request } = waiting.get(targetId) ?? {}
      waiting.delete(targetId)
      return { hasOpener, request }
    },
  }
}

/**
 * Pop-ups that pages have opened and that aren't views yet. Each requests its address before anything can be prepared
 * in it. That request is stopped, and the view makes it again later. So the server gets it only once: a link that works
 * once would be used up, and a form's answer depends on what the form has sent.
 */
import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from './protocolPipe'
import { gone } from './targets'

export type PopUps = ReturnType<typeof followPopUps>

/** The request with which a pop-up began: its address and what it sends. */
export type FirstRequest = Protocol.Network.Request

interface Waiting {
  opener: string
  hasOpener: boolean
  isTaken: boolean
  /** The pop-up's latest request: its opener may have sent it elsewhere. */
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
    /**
     * Starts to hold the pop-ups' first requests. From then on every document that the browser loads passes here, so
     * this is called only for the first page that can open a pop-up.
     */
    hold(): Promise<unknown> {
      holding ??= browser.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] })
      return holding
    },
    /**
     * Returns the opener's new pop-up. Undefined if it has several: the browser doesn't tell which is meant, and the
     * rules of one would then hold for another.
     */
    take(opener: string): string | undefined {
      const [found, another] = [...waiting].filter(([, popUp]) => popUp.opener === opener && !popUp.isTaken)
      if (!found || another) return undefined
      found[1].isTaken = true
      return found[0]
    },
    /** From now on the pop-up's requests are no longer stopped here. */
    release(targetId: string): Pick<Waiting, 'hasOpener' | 'request'> {
      const { hasOpener = false, request } = waiting.get(targetId) ?? {}
      waiting.delete(targetId)
      return { hasOpener, request }
    },
  }
}

/**
 * Controls a page that is measured. It sends only single commands: a full driver gets every message and slows the page
 * down.
 */
import { once } from 'node:events'
import { setTimeout as pause } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import { WebSocket } from 'ws'
import { debuggingAddress } from '../../test/support/connect'

export interface MeasuredPage {
  /** Returns the value of an expression, after waiting for a promise. */
  evaluate<Value>(expression: string): Promise<Value>
}

/** Waits until the page with this text in its address has loaded, in a browser whose profile is in the home folder. */
export async function measuredPage(home: string, part: string): Promise<MeasuredPage> {
  for (;;) {
    const address = await pageAddress(home, part).catch(() => undefined)
    if (address) {
      const page = await connect(address)
      while (!(await page.evaluate(`document.readyState === 'complete'`).catch(() => false))) await pause(20)
      return page
    }
    await pause(20)
  }
}

async function connect(address: string): Promise<MeasuredPage> {
  const socket = new WebSocket(address, { perMessageDeflate: false })
  await once(socket, 'open')
  return {
    async evaluate(expression) {
      const params: Protocol.Runtime.EvaluateRequest = { expression, awaitPromise: true, returnByValue: true }
      socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }))
      const [text] = await once(socket, 'message')
      const { error, result } = JSON.parse(text)
      const { exceptionDetails } = result ?? {}
      if (error || exceptionDetails)
        throw new Error(error?.message ?? exceptionDetails.exception?.description)
      return result.result.value
    },
  }
}

async function pageAddress(home: string, part: string): Promise<string | undefined> {
  const browser = debuggingAddress(home)
  if (!browser) return
  const list = await fetch(`http://${new URL(browser).host}/json/list`)
  const pages = (await list.json()) as { url: string; webSocketDebuggerUrl: string }[]
  return pages.find(({ url }) => url.includes(part))?.webSocketDebuggerUrl
}

import type { ProtocolSession } from './browser/protocolPipe'

/**
 * Runs our own code in a page, as if the person had just acted there. The answer is what it leaves or promises. In a
 * named world it shares the page's elements but none of its objects.
 */
export async function evaluate(page: ProtocolSession, expression: string, world?: string): Promise<unknown> {
  const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
    expression,
    contextId: world === undefined ? undefined : await contextOf(page, world),
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}

async function contextOf(page: ProtocolSession, worldName: string): Promise<number> {
  const { frameTree } = await page.send('Page.getFrameTree')
  const world = await page.send('Page.createIsolatedWorld', { frameId: frameTree.frame.id, worldName })
  return world.executionContextId
}

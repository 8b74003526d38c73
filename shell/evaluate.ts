import type { Protocol } from 'devtools-protocol'
import type { ProtocolSession } from './browser/protocolPipe'

/**
 * Runs our own code in a page, as if the person had just acted there. Returns the code's result, after waiting for a
 * promise. In a named world, the code shares the page's elements but none of its objects.
 */
export async function evaluate(page: ProtocolSession, expression: string, world?: string): Promise<unknown> {
  const contextId = world === undefined ? undefined : await contextOf(page, world)
  return answerOf(page, { expression, contextId, userGesture: true })
}

/** Runs any code in a page. Without `userGesture`, the code can't do what only the person may start. */
export async function answerOf(
  page: ProtocolSession,
  code: Pick<Protocol.Runtime.EvaluateRequest, 'expression' | 'contextId' | 'userGesture'>,
): Promise<unknown> {
  const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
    ...code,
    awaitPromise: true,
    returnByValue: true,
  })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}

export async function contextOf(page: ProtocolSession, worldName: string): Promise<number> {
  const { frameTree } = await page.send('Page.getFrameTree')
  const world = await page.send('Page.createIsolatedWorld', { frameId: frameTree.frame.id, worldName })
  return world.executionContextId
}

import type { ProtocolSession } from './browser/protocolPipe'

/** Runs our own code in a page, as if the person had just acted there. The answer is what it leaves or promises. */
export async function evaluate(
  page: ProtocolSession,
  expression: string,
  contextId?: number,
): Promise<unknown> {
  const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
    expression,
    contextId,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}

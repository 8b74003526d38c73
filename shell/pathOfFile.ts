import type { ProtocolSession } from './browser/protocolPipe'

/** Only the browser knows where a page's file lies. */
export async function pathOfFile(page: ProtocolSession, contextId: number, file: number): Promise<string> {
  const { result } = await page.send('Runtime.evaluate', { contextId, expression: `receivedFile(${file})` })
  const { path } = await page.send('DOM.getFileInfo', { objectId: result.objectId ?? '' })
  return path
}

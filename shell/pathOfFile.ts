import type { ProtocolSession } from './browser/protocolPipe'

/** Returns the path of a page's file, which only the browser knows. */
export async function pathOfFile(page: ProtocolSession, contextId: number, file: number): Promise<string> {
  const { result } = await page.send('Runtime.evaluate', { contextId, expression: `receivedFile(${file})` })
  const { path } = await page.send('DOM.getFileInfo', { objectId: result.objectId ?? '' })
  return path
}

/** Documents that the system hands to the application: from the file manager, the dock or a command line. */
import type { MainBridge } from '../../../bridge/main'
import type { WriteLaunchTrace } from '../../lib/application/startup/launchTrace'
import { createKeyedQueue } from '../../lib/base/async/keyedQueue'
import { messageOf } from '../../lib/base/errors'
import { readMarkdownPayload } from '../../lib/docs/readMarkdownPayload'
import type { ApproveReadPath } from '../../lib/security/fileAccess/approveReadPath'
import type { PageWindow } from '../../lib/security/pages'
import type { OpenedMarkdown } from '../../types'

export interface OpenedFromOutsideNeeds {
  bridge: MainBridge
  windows: () => readonly PageWindow[]
  approveReadPath: ApproveReadPath
  writeLaunchTrace: WriteLaunchTrace
}

export function openedFromOutsideFeature(needs: OpenedFromOutsideNeeds) {
  const { bridge, windows, approveReadPath, writeLaunchTrace } = needs
  const pending: OpenedMarkdown[] = []
  /** Of several files the last one named stays on the screen, however long each takes to read. */
  const inTurn = createKeyedQueue()
  let isViewerReady = false

  bridge.handle('notifyMarkdownViewerReady', () => {
    isViewerReady = true
    writeLaunchTrace('markdown-viewer-ready', { queued: pending.length })
    return pending.splice(0)
  })

  async function handleMarkdownFilePath(filePath: string): Promise<void> {
    const facts = { filePath, rendererReadyForMarkdown: isViewerReady, windows: windows().length }
    writeLaunchTrace('markdown-handle-path', facts)
    const payload = await readMarkdownPayload(filePath).catch(error => {
      console.warn(`${filePath} could not be opened: ${messageOf(error)}`)
      writeLaunchTrace('markdown-read-empty', { filePath })
    })
    if (!payload) return
    await approveReadPath(payload.path)
    if (isViewerReady && windows().length > 0) return dispatchMarkdownToRenderer(payload)
    pending.push(payload)
    writeLaunchTrace('markdown-queued', { path: payload.path, pending: pending.length })
  }

  function dispatchMarkdownToRenderer(payload: OpenedMarkdown): void {
    writeLaunchTrace('markdown-dispatch', { path: payload.path, windows: windows().length })
    for (const window of windows())
      if (!window.isDestroyed()) bridge.push(window.webContents, 'onOpenMarkdownFile', payload)
  }

  return { handleMarkdownFilePath: (path: string) => inTurn('files', () => handleMarkdownFilePath(path)) }
}

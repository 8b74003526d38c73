/** A page as the agent's browser sees it, which answers scripts as the test says. */
import { EventEmitter } from 'node:events'
import { vi } from 'vitest'
import type { WebContents } from '../../shell'

export function agentPage(url = '') {
  let isClosed = false
  const session = Object.assign(new EventEmitter(), {
    setPermissionRequestHandler() {},
    setPermissionCheckHandler() {},
  })
  const page = Object.assign(new EventEmitter(), {
    session,
    executeJavaScript: vi.fn(async (_script: string, _isPress?: boolean): Promise<unknown> => undefined),
    getURL: () => url,
    getUserAgent: () => '',
    setUserAgent() {},
    setWindowOpenHandler() {},
    isCrashed: () => false,
    isLoading: () => false,
    isDestroyed: () => isClosed,
    async loadURL(next: string) {
      url = next
      page.emit('did-navigate', {}, url)
    },
    close() {
      isClosed = true
      page.emit('destroyed')
    },
  })
  return page as typeof page & WebContents
}

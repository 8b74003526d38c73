/** Each window hears when the one document that it has open changes on disk. */
import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import { createKeyedQueue } from '../../lib/base/async/keyedQueue'
import { documentPath } from '../../lib/docs/documentPath'
import { watchDocument } from '../../lib/docs/watchDocument'
import type { FileAccess } from '../../lib/security/fileAccess/fileAccess'

export interface DocWatchNeeds {
  bridge: MainBridge
  isPathReadableAsync: FileAccess['isPathReadableAsync']
}

export function docWatchFeature({ bridge, isPathReadableAsync }: DocWatchNeeds) {
  const docWatchersBySender = new Map<number, () => void>()
  /** The access test takes time, and a window's latest request has to win. */
  const inTurn = createKeyedQueue<number>()

  function stopWatchOf(pageId: number): void {
    docWatchersBySender.get(pageId)?.()
    docWatchersBySender.delete(pageId)
  }

  bridge.handle('watchDoc', (payload, { sender }) =>
    inTurn(sender.id, () =>
      answerOrRefuse(async () => {
        const path = await documentPath(payload?.filePath, isPathReadableAsync)
        if (sender.isDestroyed()) return refuse('window closed')
        stopWatchOf(sender.id)
        const tell = () =>
          sender.isDestroyed() ? stopWatchOf(sender.id) : bridge.push(sender, 'onDocChanged', { path })
        docWatchersBySender.set(sender.id, watchDocument(path, tell))
        return { ok: true }
      }, 'watch failed'),
    ),
  )

  bridge.handle('unwatchDoc', async (_nothing, { sender }) => {
    await inTurn(sender.id, () => stopWatchOf(sender.id))
    return { ok: true }
  })

  return { stopWatchOf }
}

/** The pictures that were ever attached, so that old chats keep their thumbnails when a folder's approval has ended. */
import { isAbsolute } from 'node:path'
import { readTextUnlessMissing } from '../../base/files/fileProbes'
import type { QueueFileWrite } from '../../base/files/fileQueue'
import { hasText, listOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { isImagePath } from './attachmentTypes'

const SHARED_IMAGES_MAX = 1000

export function createSharedImages(file: string, queueFileWrite: QueueFileWrite) {
  /** Oldest first. */
  const shared = new Set<string>()
  let loaded: Promise<boolean> | undefined

  /** False while the record can't be read: the next call tries again, and until then nothing may replace it. */
  function load(): Promise<boolean> {
    loaded ??= readTextUnlessMissing(file).then(
      text => {
        for (const path of listOf(jsonOf(text)).filter(hasText)) shared.add(path)
        return true
      },
      () => {
        loaded = undefined
        return false
      },
    )
    return loaded
  }

  /** Always the same set. */
  async function loadSharedImagePaths(): Promise<Set<string>> {
    await load()
    return shared
  }

  async function rememberSharedImages(paths: readonly string[]): Promise<void> {
    const pictures = paths.filter(path => isAbsolute(path) && isImagePath(path))
    if (pictures.length === 0) return
    const isKnown = await load()
    for (const path of pictures) {
      shared.delete(path)
      shared.add(path)
    }
    for (const path of [...shared].slice(0, -SHARED_IMAGES_MAX)) shared.delete(path)
    if (isKnown) await queueFileWrite(file, JSON.stringify([...shared]))
  }

  return { loadSharedImagePaths, rememberSharedImages }
}

/** The pictures that were ever attached, so that old chats keep their thumbnails when a folder's approval has ended. */
import { readFile } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import type { QueueFileWrite } from '../../base/files/fileQueue'
import { hasText, listOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { isImagePath } from './attachmentTypes'

const SHARED_IMAGES_MAX = 1000

export function createSharedImages(file: string, queueFileWrite: QueueFileWrite) {
  let loaded: Promise<Set<string>> | undefined

  /** Oldest first, and always the same set. Without a record that can be read, only thumbnails are lost. */
  function loadSharedImagePaths(): Promise<Set<string>> {
    loaded ??= readFile(file, 'utf8').then(
      text => new Set(listOf(jsonOf(text)).filter(hasText)),
      () => new Set(),
    )
    return loaded
  }

  async function rememberSharedImages(paths: readonly string[]): Promise<void> {
    const pictures = paths.filter(path => isAbsolute(path) && isImagePath(path))
    if (pictures.length === 0) return
    const shared = await loadSharedImagePaths()
    for (const path of pictures) {
      shared.delete(path)
      shared.add(path)
    }
    for (const path of [...shared].slice(0, -SHARED_IMAGES_MAX)) shared.delete(path)
    await queueFileWrite(file, JSON.stringify([...shared]))
  }

  return { loadSharedImagePaths, rememberSharedImages }
}

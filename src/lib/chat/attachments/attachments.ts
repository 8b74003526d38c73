/** The files of a message: made ready for the prompt, stored when they were pasted, and shown as thumbnails. */
import { mkdir, realpath, stat } from 'node:fs/promises'
import { basename, isAbsolute, join, resolve } from 'node:path'
import type { Attachment } from '../../../types'
import { messageOf } from '../../base/errors'
import type { QueueFileWrite } from '../../base/files/fileQueue'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { type Fields, listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import type { Machine } from '../../base/machine'
import { hasPictureSize, readDataUrl } from '../../files/pictureData'
import type { ApproveReadPath } from '../../security/fileAccess/approveReadPath'
import { readPdfAttachment, readTextAttachment } from './attachmentText'
import { attachmentKind, attachmentMimeType, isHeicType, isImagePath } from './attachmentTypes'
import { convertHeicToJpeg } from './convertHeicToJpeg'
import { decodePastedImage } from './pastedImage'
import { createSharedImages } from './sharedImages'

export interface AttachmentsNeeds {
  /** For pasted pictures and the copies of photos. */
  imagesFolder: string
  sharedImagesFile: string
  machine: Machine
  queueFileWrite: QueueFileWrite
  isPathReadable: (path: string) => Promise<boolean>
  approveReadPath: ApproveReadPath
}

export type Attachments = ReturnType<typeof createAttachments>

export function createAttachments(needs: AttachmentsNeeds) {
  const { imagesFolder, machine, isPathReadable, approveReadPath } = needs
  const { loadSharedImagePaths, rememberSharedImages } = createSharedImages(
    needs.sharedImagesFile,
    needs.queueFileWrite,
  )

  async function prepareAttachmentForPrompt(given: Fields): Promise<Attachment | null> {
    const path = textOf(given.path) && resolve(textOf(given.path))
    if (!path || !(await isPathReadable(path))) return null
    const mimeType = textOf(given.mimeType) || attachmentMimeType(path)
    const file: Attachment = {
      path,
      name: textOf(given.name) || basename(path),
      mimeType,
      sizeBytes: (await sizeOf(path)) ?? (numberOf(given.sizeBytes) || undefined),
      source: textOf(given.source) || 'file',
      kind: attachmentKind(mimeType, path),
    }
    const isHeic = [mimeType, attachmentMimeType(path)].some(isHeicType)
    const copy = isHeic && (await convertHeicToJpeg(path, imagesFolder, machine))
    if (!copy) return { ...file, ...(await contentOf(file)) }
    await approveReadPath(copy)
    return {
      ...file,
      path: copy,
      mimeType: 'image/jpeg',
      sizeBytes: await sizeOf(copy),
      kind: 'image',
      convertedFrom: path,
    }
  }

  async function contentOf({ path, kind }: Attachment): Promise<Partial<Attachment>> {
    if (kind === 'text')
      return readTextAttachment(path).catch(error => ({
        error: messageOf(error, 'Could not read attachment.'),
      }))
    if (kind !== 'pdf') return {}
    const read = await readPdfAttachment(path, machine)
    return { ...read, extraction: read.text ? 'spotlight' : 'path-only' }
  }

  async function readImagePreview(path: unknown): Promise<string | null> {
    if (typeof path !== 'string' || !isAbsolute(path) || !isImagePath(path)) return null
    if (!(await loadSharedImagePaths()).has(path) && !(await isPathReadable(path))) return null
    // What was a picture when it was attached may be a link to anything by now.
    const real = await realpath(path)
    if (!isImagePath(real) || !(await hasPictureSize(real))) return null
    const type = attachmentMimeType(real)
    if (!isHeicType(type)) return readDataUrl(real, type)
    const copy = await convertHeicToJpeg(path, imagesFolder, machine)
    return copy && readDataUrl(copy, 'image/jpeg')
  }

  async function savePastedImage(pasted: unknown): Promise<Attachment | null> {
    const picture = decodePastedImage(pasted)
    if (!picture) return null
    const { name, mimeType, bytes, fileName } = picture
    const path = join(imagesFolder, fileName)
    await mkdir(imagesFolder, { recursive: true })
    await writeFileAtomic(path, bytes)
    await approveReadPath(path)
    await rememberSharedImages([path])
    return { path, name, mimeType, sizeBytes: bytes.length, source: 'clipboard' }
  }

  return {
    loadSharedImagePaths,

    /** Leaves out files that may not be read. */
    async prepareAttachments(attachments: unknown): Promise<Attachment[]> {
      const prepared = await Promise.all(listOf(attachments).map(recordOf).map(prepareAttachmentForPrompt))
      const kept = prepared.filter(attachment => attachment !== null)
      await rememberSharedImages(kept.map(({ path }) => path))
      return kept
    },

    /** Null unless the picture is on the disk. */
    savePastedImage: (pasted: unknown) => savePastedImage(pasted).catch(() => null),

    /** A data address; null for whatever is refused or fails. */
    readImagePreview: (path: unknown) => readImagePreview(path).catch(() => null),
  }
}

const sizeOf = async (path: string) => (await stat(path).catch(() => undefined))?.size

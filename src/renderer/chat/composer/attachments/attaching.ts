/** Turns files that were picked, pasted or dropped into attachments. */
import type { Bridge } from '../../../../../bridge/page'
import type { Attachment } from '../../../../types'
import { isHeic } from './pictures'

export type Attaching = ReturnType<typeof createAttaching>

export function createAttaching(bridge: Pick<Bridge, 'pathForFile' | 'savePastedImage' | 'pickAttachments'>) {
  /** Addresses under which the page can show the pictures, by path. */
  const previews = new Map<string, string>()

  async function attachPastedFile(file: File): Promise<Attachment | undefined> {
    const path = await bridge.pathForFile(file)
    if (path) {
      const { type: mimeType, size: sizeBytes } = file
      const name = file.name || path.split(/[\\/]/).at(-1) || 'image'
      if (!isHeic({ path, name, mimeType })) previews.set(path, URL.createObjectURL(file))
      return { path, name, mimeType, sizeBytes, source: 'file' }
    }
    const dataUrl = await readAsDataUrl(file)
    const saved = await bridge.savePastedImage({
      name: file.name || `pasted-image-${Date.now()}.png`,
      mimeType: file.type || 'image/png',
      dataUrl,
    })
    if (saved?.path) previews.set(saved.path, dataUrl)
    return saved ?? undefined
  }

  return {
    previewOf: (path: string): string | undefined => previews.get(path),

    forgetPreviews(attachments: readonly Attachment[]): void {
      for (const { path } of attachments) {
        const address = previews.get(path)
        if (address?.startsWith('blob:')) URL.revokeObjectURL(address)
        previews.delete(path)
      }
    },

    /** `failure` says what couldn't be attached. */
    async attachFiles(files: readonly File[]): Promise<{ attachments: Attachment[]; failure?: string }> {
      const attachments: Attachment[] = []
      let failure: string | undefined
      for (const file of files) {
        try {
          const attachment = await attachPastedFile(file)
          if (attachment) attachments.push(attachment)
          else failure = `“${file.name || 'The picture'}” could not be attached.`
        } catch (error) {
          failure = attachFailure(error)
        }
      }
      return { attachments, failure }
    },

    /** The person picks files in the system's dialog. Rejects with a message for them. */
    async pickFiles(): Promise<Attachment[]> {
      try {
        return await bridge.pickAttachments()
      } catch (error) {
        throw new Error(attachFailure(error))
      }
    },
  }
}

const attachFailure = (error: unknown): string =>
  error instanceof Error ? error.message : 'The file could not be attached. Try again.'

function readAsDataUrl(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(new Error('Could not read pasted image'))
    reader.readAsDataURL(file)
  })
}

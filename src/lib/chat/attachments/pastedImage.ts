import { randomBytes } from 'node:crypto'
import { recordOf, textOf } from '../../base/json/fields'
import { isPictureSize } from '../../files/pictureData'

const DATA_URL = /^data:image\/[a-z\d.+-]+;base64,([a-z\d+/=]+)$/i

const EXTENSIONS: Readonly<Record<string, string>> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/jpg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/bmp': 'bmp',
  'image/heic': 'heic',
}

/** A picture from the clipboard, with a file name that is new and safe. Null for anything else. */
export function decodePastedImage(pasted: unknown) {
  const fields = recordOf(pasted)
  const mimeType = textOf(fields.mimeType)
  const bytes = Buffer.from(DATA_URL.exec(textOf(fields.dataUrl))?.[1] ?? '', 'base64')
  if (!mimeType.startsWith('image/') || !isPictureSize(bytes.length)) return null

  const given = textOf(fields.name)
  const ownEnding = /\.([^.]*)$/.exec(given.toLowerCase())?.[1]?.replace(/[^a-z\d]/g, '')
  const extension = EXTENSIONS[mimeType.toLowerCase()] ?? (ownEnding || 'png')
  const name = given.replace(/[^\w.-]+/g, '-').replace(/^-+|-+$/g, '') || `pasted-image.${extension}`
  const stem = name.replace(/\.[^.]*$/, '').slice(0, 80) || 'pasted-image'
  const fileName = `${Date.now()}-${randomBytes(3).toString('hex')}-${stem}.${extension}`
  return { name, mimeType, bytes, fileName }
}

/** What a file is, as far as its name tells. */
import { extname } from 'node:path'

const MIME_TYPES = new Map(
  Object.entries({
    png: 'image/png',
    jpg: 'image/jpeg',
    jpeg: 'image/jpeg',
    gif: 'image/gif',
    webp: 'image/webp',
    bmp: 'image/bmp',
    heic: 'image/heic',
    heif: 'image/heif',
    pdf: 'application/pdf',
    txt: 'text/plain',
    md: 'text/markdown',
    markdown: 'text/markdown',
    mdx: 'text/markdown',
    csv: 'text/csv',
    tsv: 'text/tab-separated-values',
    json: 'application/json',
    yaml: 'application/yaml',
    yml: 'application/yaml',
    rst: 'text/x-rst',
  }),
)

export const SUPPORTED_EXTENSIONS = [...MIME_TYPES.keys()]
export const IMAGE_EXTENSIONS = SUPPORTED_EXTENSIONS.filter(ending =>
  MIME_TYPES.get(ending)?.startsWith('image/'),
)

export const attachmentMimeType = (path: string): string =>
  MIME_TYPES.get(extname(path).slice(1).toLowerCase()) ?? 'application/octet-stream'

export const isImagePath = (path: string): boolean => attachmentMimeType(path).startsWith('image/')

/** Photos of an iPhone, which neither engines nor pages can read. */
export const isHeicType = (mimeType: string): boolean => /^image\/hei[cf]$/i.test(mimeType)

/** How a prompt uses the file. */
export function attachmentKind(
  mimeType: string | undefined,
  path: string,
): 'image' | 'pdf' | 'text' | 'file' {
  const byName = attachmentMimeType(path)
  const type = mimeType?.toLowerCase() || byName
  if (type.startsWith('image/')) return 'image'
  if ([type, byName].includes('application/pdf')) return 'pdf'
  return type.startsWith('text/') || /^text\/|\/(?:json|yaml)$/.test(byName) ? 'text' : 'file'
}

/** What an attachment looks like before it is sent. */
import type { Attachment } from '../../../../types'

type Named = Pick<Attachment, 'path'> & Partial<Pick<Attachment, 'name' | 'mimeType'>>

const hasEnding = ({ name = '', path }: Named, ending: RegExp) => ending.test(name) || ending.test(path)

export const isPicture = (file: Named): boolean =>
  /^image\//i.test(file.mimeType ?? '') || hasEnding(file, /\.(?:png|jpe?g|gif|webp|svg|bmp)$/i)

/** Photos in this format can't be shown by a page. */
export const isHeic = (file: Named): boolean =>
  /^image\/hei[cf]$/i.test(file.mimeType ?? '') || hasEnding(file, /\.hei[cf]$/i)

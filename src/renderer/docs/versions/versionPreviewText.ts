import { truncate } from '../../../lib/base/text/plainText'

const LONGEST_PREVIEW = 4000
const EMBEDDED_PICTURE = /!\[([^\]\r\n]*)\]\(data:image\/[\w.+-]+;base64,[a-z\d+/=]*\)/gi

/** The beginning of a version, with its embedded pictures named instead of spelt out. */
export function versionPreviewText(content: string): string {
  if (!content) return 'Empty document'
  const text = content.replace(EMBEDDED_PICTURE, (_picture, alt) => (alt ? `[Image: ${alt}]` : '[Image]'))
  return truncate(text, LONGEST_PREVIEW, '…')
}

import { decodedPart } from '../../base/text/webAddress'

const PICTURE = /\.(png|jpe?g|gif|webp|avif|bmp|svg)$/i
const NOT_A_PATH = /^([a-z][a-z\d+.-]*:|\/\/|#)/i

/** The file that a picture's link names; null for a web address and for anything that is no picture. */
export function resolveDocImagePath(documentPath: string, link: string): string | null {
  const written = link.trim()
  if (!documentPath.startsWith('/') || NOT_A_PATH.test(written)) return null
  const named = written.split(/[?#]/)[0]!
  // A file may be named "100%.png".
  const path = decodedPart(named) ?? named
  if (!PICTURE.test(path)) return null
  const kept: string[] = []
  for (const segment of (path.startsWith('/') ? path : `${documentPath}/../${path}`).split('/')) {
    if (segment === '..') kept.pop()
    else if (segment && segment !== '.') kept.push(segment)
  }
  return `/${kept.join('/')}`
}

import { resolve } from 'node:path'
import { allowedPath } from '../security/fileAccess/allowedPath'
import { isMarkdownPath } from './markdownPath'

/** The absolute path of a document that a page has named. Throws what the page is told. */
export async function documentPath(
  path: unknown,
  isAllowed: (path: string) => Promise<boolean>,
): Promise<string> {
  if (typeof path !== 'string' || !path) throw new Error('invalid path')
  if (!isMarkdownPath(path)) throw new Error('not a markdown file')
  return allowedPath(resolve(path), isAllowed)
}

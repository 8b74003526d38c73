import { readFile, stat } from 'node:fs/promises'
import { extname, resolve } from 'node:path'
import type { PdfFileRead } from '../../types'
import type { FileAccess } from '../security/fileAccess/fileAccess'

const PDF_PREVIEW_MAX_BYTES = 50 * 1024 * 1024

/** A PDF of a project, whole, for a preview. */
export async function readPdfFile(
  file: string,
  projectRoot: string,
  access: Pick<FileAccess, 'isPathReadableAsync' | 'canonicalPathIsUnderAsync'>,
): Promise<PdfFileRead> {
  const [path, root] = [resolve(file), resolve(projectRoot)]
  const refused = (error: string) => ({ ok: false, path, error })
  if (!(await access.isPathReadableAsync(root))) return refused('project root not allowed')
  if (!(await access.canonicalPathIsUnderAsync(path, root))) return refused('path outside project root')
  if (extname(path).toLowerCase() !== '.pdf') return refused('not a document preview file')
  if (!(await access.isPathReadableAsync(path))) return refused('path not allowed')
  const found = await stat(path)
  if (!found.isFile()) return refused('not a file')
  const sizeBytes = found.size
  if (sizeBytes > PDF_PREVIEW_MAX_BYTES)
    return {
      ...refused('document exceeds the preview limit'),
      oversize: true,
      sizeBytes,
      maxBytes: PDF_PREVIEW_MAX_BYTES,
    }
  return { ok: true, path, base64: await readFile(path, 'base64'), sizeBytes, mimeType: 'application/pdf' }
}

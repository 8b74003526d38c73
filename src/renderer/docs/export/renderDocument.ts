import { fileNameOf } from '../../../lib/base/text/fileName'
import type { RenderedDocument } from '../../../types'
import { buildExportDocument } from './buildExportDocument'
import { snapshotDocForExport } from './snapshotDocForExport'

/** What an editor shows now, in the form that publishing and the exports take. */
export async function renderDocument(
  surface: HTMLElement,
  path: string,
  { rasterize = true, slides = false } = {},
): Promise<RenderedDocument> {
  const suggestedName = fileNameOf(path).replace(/\.\w+$/, '')
  const body = await snapshotDocForExport(surface, { rasterize })
  return { html: buildExportDocument(body, suggestedName, { slides }), suggestedName }
}

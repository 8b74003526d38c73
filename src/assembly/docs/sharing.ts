/** Documents that leave the application: behind a link, as a PDF or as a Google Doc. Also a reply's visual summary. */
import { join, resolve } from 'node:path'
import { dialog, printHtmlToPDF } from '../../../shell'
import { exportsFeature } from '../../features/docs/exports'
import { publishingFeature } from '../../features/docs/publishing'
import { pathIsUnder } from '../../lib/base/files/pathIsUnder'
import { createGoogleDocExport } from '../../lib/docs/export/googleDocExport'
import { createVisualSummaries } from '../../lib/docs/export/visualSummary'
import { createLinkFile } from '../../lib/docs/linkFile'
import { followRename } from '../../lib/docs/publish/documentPages'
import { readMarkdownPayload } from '../../lib/docs/readMarkdownPayload'
import { createSharedCopies, type SharedCopies } from '../../lib/docs/sharedCopies'
import { indexFiles } from '../../lib/files/indexFiles'
import { windowAsking } from '../../lib/security/pages'
import type { Areas } from '..'
import { docExportSlots, filesSlots } from '../slots'

export interface DocSharingArea {
  /** The page on the web follows its document. */
  followRename(from: string, to: string): Promise<void>
  sharedCopies: SharedCopies
}

export function assembleDocSharing(areas: Areas): DocSharingArea {
  const { dataFolder, env, files, telemetry } = areas.launch
  const { approveReadPath, bridge, fileAccess, openWindows } = areas.security
  const { getConfigPayloadAsync, getDefaultAgentId } = areas.account
  const { apiJson, googleApiJson } = areas.backend
  const linksIn = (name: string) => createLinkFile(join(dataFolder, name), files.queueFileOperation)

  const sharedCopies = createSharedCopies({
    seen: linksIn('shared-copies.json'),
    keepDraft: areas.docs.store.keepDraft,
  })
  const publishLinks = linksIn('publish-links.json')
  const { allNoted } = publishingFeature({
    bridge,
    apiJson,
    getConfigPayloadAsync,
    links: publishLinks,
    async readDocument(path) {
      if (!(await fileAccess.isPathReadableAsync(path))) throw new Error('path not allowed')
      return (await readMarkdownPayload(path)).content
    },
    async documentsAround(path) {
      const project = (await fileAccess.allowedFileRootsAsync()).find(root => pathIsUnder(path, root))
      const { files } = project ? await indexFiles(project, false, filesSlots(areas)) : { files: [] }
      return files.map(file => file.path)
    },
    store: areas.docs.store,
    sharedCopies,
  })
  // Nobody could take down a page that isn't noted, and one that was just restricted would open at the next update.
  areas.application.beforeQuit.push(allNoted)
  exportsFeature({
    bridge,
    async askWhereToSave(asking, options) {
      if (env.TARQUEN_FAKE_EXPORT_PDF_PATH) return resolve(env.TARQUEN_FAKE_EXPORT_PDF_PATH)
      const { canceled, filePath } = await dialog.showSaveDialog(windowAsking(asking, openWindows()), options)
      return canceled ? undefined : filePath
    },
    printHtml: html =>
      printHtmlToPDF(html, { pageSize: 'A4', printBackground: true, preferCSSPageSize: true }),
    google: docExportSlots(areas).google,
    exportGoogleDoc: createGoogleDocExport({
      googleApiJson,
      getConfigPayloadAsync,
      links: linksIn('gdoc-links.json'),
    }),
    generateVisualSummary: createVisualSummaries({
      imagesFolder: join(dataFolder, 'attachments', 'images'),
      apiJson,
      getConfigPayloadAsync,
      getDefaultAgentId,
      approveReadPath,
      logTelemetry: telemetry.logTelemetry,
    }),
  })
  return { followRename: (from, to) => followRename(publishLinks, from, to), sharedCopies }
}

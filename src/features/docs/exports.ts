import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse } from '../../lib/base/answers'
import { writeFileAtomic } from '../../lib/base/files/writeFileAtomic'
import type { createGoogleDocExport } from '../../lib/docs/export/googleDocExport'
import type { DocExportNeighbours } from '../../lib/docs/export/neighbours'
import type { createVisualSummaries } from '../../lib/docs/export/visualSummary'
import { checkRenderedHtml, documentName } from '../../lib/docs/renderedDocument'
import type { PageMessage } from '../../lib/security/pages'

export interface ExportsNeeds extends DocExportNeighbours {
  bridge: MainBridge
  /** Undefined when the person cancels. */
  askWhereToSave: (
    asking: PageMessage,
    options: { title: string; defaultPath: string; filters: { name: string; extensions: string[] }[] },
  ) => Promise<string | undefined>
  printHtml: (html: string) => Promise<Buffer>
  exportGoogleDoc: ReturnType<typeof createGoogleDocExport>
  generateVisualSummary: ReturnType<typeof createVisualSummaries>
}

export function exportsFeature(needs: ExportsNeeds): void {
  const { bridge, askWhereToSave, printHtml, google, exportGoogleDoc, generateVisualSummary } = needs

  bridge.handle('exportDocPdf', ({ html, suggestedName }, asking) =>
    answerOrRefuse(async () => {
      checkRenderedHtml(html)
      const path = await askWhereToSave(asking, {
        title: 'Export PDF',
        defaultPath: `${documentName(suggestedName)}.pdf`,
        filters: [{ name: 'PDF', extensions: ['pdf'] }],
      })
      if (!path) return { ok: false, status: 'canceled' }
      await writeFileAtomic(path, await printHtml(html))
      return { ok: true, path }
    }, 'export failed'),
  )

  bridge.handle('exportDocGdoc', (request, { sender }) =>
    answerOrRefuse(async () => {
      const context = await google.googleContextForSender(sender, request.projectId)
      if (!context.ok) return context
      return google.googleSessionGuard.run(context, () => exportGoogleDoc(request, context.businessId), {
        isWrite: true,
      })
    }),
  )

  bridge.handle('generateVisualSummary', request => answerOrRefuse(() => generateVisualSummary(request)))
}

import { FileSearch } from 'lucide-react'
import type { OpenedMarkdown } from '../../types'
import { type Contribution, shortcut, type Workbench, whileOpen } from '../frame'
import { lazyView } from '../ui'
import { documentsOf } from './documents'
import { DocumentPanel, DocumentWithoutFrame } from './overlay/DocumentPanel'
import { quickOpenOf } from './quickOpen/quickOpen'
import { saveBeforeTheEnd } from './saveBeforeTheEnd'

const openQuickOpen = (workbench: Workbench) => quickOpenOf(workbench).openQuickOpen()

export const contribution: Contribution = {
  panels: [
    { id: 'document', title: 'Open document', width: { preferred: 720, min: 340 }, Content: DocumentPanel },
  ],
  overlays: [
    DocumentWithoutFrame,
    whileOpen(
      'quickOpen',
      lazyView(async () => (await import('./quickOpen/QuickOpenDialog')).QuickOpenDialog),
    ),
  ],
  shortcuts: [
    { key: 'p', run: openQuickOpen },
    {
      key: 'o',
      shift: true,
      run: workbench => documentsOf(workbench).reopenLastDoc().catch(quickOpenOf(workbench).showFailure),
    },
  ],
  commands: [{ label: 'Open a document', Icon: FileSearch, shortcut: shortcut('P'), run: openQuickOpen }],
  chatHooks: workbench => ({ openDocPath: documentsOf(workbench).savedDocPath }),
  start(workbench) {
    saveBeforeTheEnd(() => documentsOf(workbench).state.getState().shown?.session)
    void takeDocumentsFromSystem(workbench)
  },
}

async function takeDocumentsFromSystem(workbench: Workbench): Promise<void> {
  const { bridge } = workbench
  const { presentMarkdownDoc } = documentsOf(workbench)
  const show = (opened: OpenedMarkdown) =>
    // Fails only if the shown document can't be saved, which that one says itself.
    presentMarkdownDoc(opened).catch(() => {})

  bridge.onOpenMarkdownFile(show)
  const last = (await bridge.notifyMarkdownViewerReady()).at(-1)
  if (last) await show(last)
}

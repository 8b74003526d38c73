import { Download } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { answerOrRefuse } from '../../../lib/base/answers'
import { fileNameOf } from '../../../lib/base/text/fileName'
import { accountOf } from '../../account/accountOf'
import { useActiveProject, useWorkbench } from '../../frame'
import { Button, IconButton, Menu, MenuItem, MenuLine, Spinner } from '../../ui'
import { toolErrorText } from '../../ui/plainErrorText'
import { onTheDay } from '../onTheDay'
import type { HeaderActionProps } from '../overlay/headerAction'
import { ReplaceQuestion, type Replacing } from './ReplaceQuestion'
import { renderDocument } from './renderDocument'

const TOLD_MS = 4000
/** For what the person has to read or act on. */
const LONGER_MS = 12_000
const NO_GOOGLE_DOC = 'Could not make the Google Doc. Try again.'

export function ExportMenu({ session, surface }: HeaderActionProps) {
  const workbench = useWorkbench()
  const { bridge, dialogs } = workbench
  const project = useActiveProject()
  const projectId = project?.id
  const userId = useStore(accountOf(workbench).state, ({ config }) => config?.userId)
  const binding = project?.cloudBusinessBinding
  const business = binding?.accountId === userId ? binding?.name : undefined
  const path = useStore(session.state, ({ path }) => path)
  const folder = `${project?.path}/`
  const [isExporting, setExporting] = useState(false)
  const [offersDrive, setOffersDrive] = useState(false)
  const [replacing, setReplacing] = useState<Replacing>()

  useEffect(() => {
    if (!offersDrive) return
    const over = setTimeout(() => setOffersDrive(false), LONGER_MS)
    return () => clearTimeout(over)
  }, [offersDrive])

  async function exportPdf(slides: boolean) {
    const answer = await answerOrRefuse(async () => {
      const { path } = session.state.getState()
      return bridge.exportDocPdf(await renderDocument(surface(), path, { rasterize: false, slides }))
    }, 'export failed')
    if (answer.ok) session.tell(`Saved ${fileNameOf(answer.path ?? '')}`, TOLD_MS)
    else if (answer.error) session.tell(toolErrorText(answer.error, 'export failed'), TOLD_MS)
  }

  async function exportGoogleDoc(asksFirst: boolean) {
    const sourcePath = session.state.getState().path
    const answer = await renderDocument(surface(), sourcePath)
      .then(rendered => bridge.exportDocGdoc({ ...rendered, sourcePath, projectId, asksFirst }))
      .catch(() => undefined)
    if (answer?.status === 'replaces_doc') {
      const { link = '', updatedAt } = answer
      return setReplacing({
        title: 'Replace the text of the Google Doc?',
        description: `It was last updated from here${onTheDay(updatedAt)}. What others have written in it since is replaced, too; Google keeps it in the Doc’s version history.`,
        look: { label: 'Open the Doc', open: () => void bridge.openExternal(link) },
        replace: () => work(() => exportGoogleDoc(false)),
      })
    }
    if (answer?.ok && answer.link) {
      void bridge.openExternal(answer.link)
      return session.tell(answer.mode === 'updated' ? 'updated in Drive' : 'opened in Drive', TOLD_MS)
    }
    const lacksDrive = answer?.status === 'drive_not_connected'
    setOffersDrive(lacksDrive)
    session.tell(answer?.error || NO_GOOGLE_DOC, lacksDrive ? LONGER_MS : TOLD_MS)
  }

  /** The text as it is, at its own place in the business's workspace. */
  async function sendToBusiness(replaces?: string) {
    const relativePath = path.slice(folder.length)
    const content = session.latestText()
    const answer = await answerOrRefuse(() =>
      bridge.publishLocalBusinessArtifact({ projectId: projectId ?? '', relativePath, content, replaces }),
    )
    if ('unseen' in answer && answer.unseen)
      return setReplacing({
        title: `Replace ${fileNameOf(path)} at ${business}?`,
        description: `Somebody has changed it in the workspace of ${business}. If you replace it, their text stays in this document’s version history.`,
        replace: () => work(() => sendToBusiness(answer.unseen)),
      })
    const { ok, error } = answer
    session.tell(ok ? `Sent to ${business}` : (error ?? ''), ok ? TOLD_MS : LONGER_MS)
  }

  function work(exporting: () => Promise<void>): void {
    setExporting(true)
    setOffersDrive(false)
    void exporting().finally(() => setExporting(false))
  }

  const choice = (label: string, detail: string, exporting: () => Promise<void>) => (
    <MenuItem detail={detail} disabled={isExporting} onSelect={() => work(exporting)}>
      {label}
    </MenuItem>
  )
  const icon = isExporting ? <Spinner /> : <Download />
  return (
    <>
      {offersDrive && (
        <Button size="small" onClick={() => dialogs.openSettings('integrations')}>
          Connect Drive
        </Button>
      )}
      <Menu
        align="end"
        trigger={<IconButton size="small" label={isExporting ? 'Exporting…' : 'Export'} icon={icon} />}
      >
        {choice('PDF', 'A4 pages', () => exportPdf(false))}
        {choice('Slides as PDF', 'A new slide at each divider', () => exportPdf(true))}
        <MenuLine />
        {choice('Google Doc', 'Updates the same Doc each time', () => exportGoogleDoc(true))}
        {business &&
          path.startsWith(folder) &&
          choice(`Send to ${business}`, 'Into its cloud workspace', () => sendToBusiness())}
      </Menu>
      <ReplaceQuestion of={replacing} onClose={() => setReplacing(undefined)} />
    </>
  )
}

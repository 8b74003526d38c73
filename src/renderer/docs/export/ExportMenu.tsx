import { Download } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { answerOrRefuse } from '../../../lib/base/answers'
import { fileNameOf } from '../../../lib/docs/markdownPath'
import { useActiveProject, useWorkbench } from '../../frame'
import { Button, IconButton, Menu, MenuItem, MenuLine, Spinner } from '../../ui'
import type { HeaderActionProps } from '../overlay/headerAction'
import { renderDocument } from './renderDocument'

const TOLD_MS = 4000
/** For what the person has to read or act on. */
const LONGER_MS = 12_000
const NO_GOOGLE_DOC = 'Could not make the Google Doc. Try again.'

export function ExportMenu({ session, surface }: HeaderActionProps) {
  const { bridge, dialogs } = useWorkbench()
  const project = useActiveProject()
  const projectId = project?.id
  const business = project?.cloudBusinessBinding?.name
  const path = useStore(session.state, ({ path }) => path)
  const folder = `${project?.path}/`
  const [isExporting, setExporting] = useState(false)
  const [offersDrive, setOffersDrive] = useState(false)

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
    else if (answer.error) session.tell(answer.error, TOLD_MS)
  }

  async function exportGoogleDoc() {
    const sourcePath = session.state.getState().path
    const answer = await renderDocument(surface(), sourcePath)
      .then(rendered => bridge.exportDocGdoc({ ...rendered, sourcePath, projectId }))
      .catch(() => undefined)
    if (answer?.ok && answer.link) {
      void bridge.openExternal(answer.link)
      return session.tell(answer.mode === 'updated' ? 'updated in Drive' : 'opened in Drive', TOLD_MS)
    }
    const lacksDrive = answer?.status === 'drive_not_connected'
    setOffersDrive(lacksDrive)
    session.tell(answer?.error || NO_GOOGLE_DOC, lacksDrive ? LONGER_MS : TOLD_MS)
  }

  /** The text as it is, at its own place in the business's workspace. */
  async function sendToBusiness() {
    const { ok, error } = await answerOrRefuse(() =>
      bridge.publishLocalBusinessArtifact({
        projectId: projectId ?? '',
        relativePath: path.slice(folder.length),
        content: session.latestText(),
      }),
    )
    session.tell(ok ? `Sent to ${business}` : (error ?? ''), ok ? TOLD_MS : LONGER_MS)
  }

  const choice = (label: string, detail: string, work: () => Promise<void>) => (
    <MenuItem
      detail={detail}
      disabled={isExporting}
      onSelect={() => {
        setExporting(true)
        setOffersDrive(false)
        void work().finally(() => setExporting(false))
      }}
    >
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
        {choice('Google Doc', 'Updates the same Doc each time', exportGoogleDoc)}
        {business &&
          path.startsWith(folder) &&
          choice(`Send to ${business}`, 'Into its cloud workspace', sendToBusiness)}
      </Menu>
    </>
  )
}

import { FileX } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { Bridge } from '../../../../bridge/page'
import type { PdfFileRead } from '../../../types'
import { Button, EmptyState, SectionLoading } from '../../ui'
import type { PdfTab } from '../model/pdfTabs'

/** Stays mounted while another tab is shown, and so keeps its page and zoom. */
export function PdfPreview({ bridge, pdf, isShown }: { bridge: Bridge; pdf: PdfTab; isShown: boolean }) {
  const { filePath, rootPath, fileName } = pdf
  const [{ url, failure }, setRead] = useState<{ url?: string; failure?: string }>({})

  useEffect(() => {
    let isCurrent = true
    let made = ''
    void bridge
      .readPdfFile(filePath, rootPath)
      .catch((): PdfFileRead => ({ ok: false }))
      .then(({ base64, oversize }) => {
        if (!isCurrent) return
        if (!base64)
          return setRead({ failure: oversize ? 'It is too large for a preview.' : 'It could not be read.' })
        made = URL.createObjectURL(new Blob([bytesOf(base64)], { type: 'application/pdf' }))
        setRead({ url: made })
      })
    return () => {
      isCurrent = false
      URL.revokeObjectURL(made)
    }
  }, [bridge, filePath, rootPath])

  if (url) return <iframe className="browser-pdf" title={fileName} src={url} hidden={!isShown} />
  if (!isShown) return null
  if (!failure) return <SectionLoading />
  return (
    <EmptyState
      isFailure
      icon={<FileX />}
      title={`Can’t show ${fileName}`}
      action={<Button onClick={() => bridge.openLocalFile(filePath)}>Open in another app</Button>}
    >
      {failure}
    </EmptyState>
  )
}

function bytesOf(base64: string) {
  const text = atob(base64)
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
  return bytes
}

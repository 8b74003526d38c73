import { CloudOff, TriangleAlert } from 'lucide-react'
import { useRef } from 'react'
import { siteOf } from '../../../lib/browser/address'
import type { BrowserTab } from '../../../types'
import { Button, EmptyState } from '../../ui'
import { LargeGlobeIcon } from '../browserIcons'
import { addressOf, titleOf } from '../model/addresses'
import { isPdf, type Pane, type StripTab } from '../model/pane'
import type { PdfTab } from '../model/pdfTabs'
import { PdfPreview } from './PdfPreview'
import { StartScreen } from './StartScreen'
import { usePagePlacement } from './usePagePlacement'

/** By the error codes of the browser engine. */
const LOAD_FAILURES: Record<number, string> = {
  [-7]: 'It took too long to answer.',
  [-10]: 'It opens only with a name and a password.',
  [-102]: 'It refused the connection. Is its server running?',
  [-105]: 'No site has this name. Check the address.',
  [-106]: 'This computer is offline.',
  [-200]: 'Its certificate is another site’s, so this may not be the real one.',
  [-201]: 'Its certificate has expired, or this computer’s clock is wrong.',
  [-202]: 'Nobody whom this computer trusts vouches for its certificate, so this may not be the real site.',
}

export interface PageAreaProps {
  pane: Pane
  shown?: StripTab
  pdfs: readonly PdfTab[]
  /** The main process has reported the tabs. */
  isKnown: boolean
}

/** The area of the page, and what it shows without one. */
export function PageArea({ pane, shown, pdfs, isKnown }: PageAreaProps) {
  const area = useRef<HTMLDivElement>(null)
  const isCovered = usePagePlacement(pane.bridge, area, !isPdf(shown))
  return (
    <div ref={area} className="browser-page">
      {isKnown && !isPdf(shown) && <InPlaceOfPage pane={pane} tab={shown} isCovered={isCovered} />}
      {pdfs.map(pdf => (
        <PdfPreview key={pdf.id} bridge={pane.bridge} pdf={pdf} isShown={pdf === shown} />
      ))}
    </div>
  )
}

function InPlaceOfPage({ pane, tab, isCovered }: { pane: Pane; tab?: BrowserTab; isCovered: boolean }) {
  if (!tab || !addressOf(tab)) return <StartScreen pane={pane} />
  const reload = (
    <Button look="primary" onClick={() => pane.reload()}>
      Reload
    </Button>
  )
  if (tab.crashed)
    return (
      <EmptyState isFailure icon={<TriangleAlert />} title="This page crashed" action={reload}>
        Reload it to go on. Your other tabs are as they were.
      </EmptyState>
    )
  if (tab.loadError)
    return (
      <EmptyState
        isFailure
        icon={<CloudOff />}
        title={`Couldn’t load ${siteOf(addressOf(tab))}`}
        action={reload}
      >
        {LOAD_FAILURES[tab.loadError] ?? `Check the address and your connection (error ${tab.loadError}).`}
      </EmptyState>
    )
  return isCovered && <EmptyState icon={<LargeGlobeIcon />} title={titleOf(tab)} />
}

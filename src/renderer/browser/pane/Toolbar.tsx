import { ArrowLeft, ArrowRight, KeyRound, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { httpsOrigin } from '../../../lib/browser/address'
import type { BrowserSurfaceState, BrowserTab } from '../../../types'
import { shortcut } from '../../frame'
import { Button, IconButton } from '../../ui'
import { CopyIcon, RefreshIcon, StarIcon } from '../browserIcons'
import { addressOf } from '../model/addresses'
import type { Pane } from '../model/pane'
import { AddressField } from './AddressField'
import { BrowserMenu } from './BrowserMenu'
import { Downloads } from './Downloads'

const COPIED_MS = 1500

export function Toolbar({
  pane,
  tab,
  surface,
}: {
  pane: Pane
  tab?: BrowserTab
  surface?: BrowserSurfaceState
}) {
  const url = addressOf(tab)
  const isBookmarked = useStore(pane.state, ({ bookmarks }) =>
    bookmarks.some(bookmark => bookmark.url === url),
  )
  const copied = useJustRose(surface?.copiedSeq)
  const zoomFactor = tab?.zoomFactor ?? 1
  return (
    <div className="browser-toolbar">
      <IconButton label="Page back" icon={<ArrowLeft />} disabled={!tab?.canGoBack} onClick={pane.back} />
      <IconButton
        label="Page forward"
        icon={<ArrowRight />}
        disabled={!tab?.canGoForward}
        onClick={pane.forward}
      />
      <IconButton
        label={tab?.loading ? 'Stop loading' : 'Reload page'}
        shortcut={tab?.loading ? 'Esc' : shortcut('R')}
        icon={tab?.loading ? <X /> : <RefreshIcon />}
        disabled={!url}
        onClick={({ shiftKey }) => (tab?.loading ? pane.stop() : pane.reload(shiftKey))}
      />
      <AddressField pane={pane} tabId={tab?.id} url={url}>
        {zoomFactor !== 1 && (
          <Button size="small" look="quiet" title="Actual size" onClick={() => pane.zoom('reset')}>
            {Math.round(zoomFactor * 100)}%
          </Button>
        )}
        {httpsOrigin(url) && (
          <IconButton
            size="small"
            label="Use saved password"
            icon={<KeyRound />}
            onClick={pane.signInPrivately}
          />
        )}
        {url && (
          <>
            <IconButton
              size="small"
              label={copied ? 'Copied' : 'Copy page address'}
              icon={<CopyIcon copied={copied} />}
              onClick={pane.copyUrl}
            />
            <IconButton
              size="small"
              label={isBookmarked ? 'Remove bookmark' : 'Bookmark this page'}
              icon={<StarIcon filled={isBookmarked} />}
              onClick={() => pane.setBookmarked({ url, title: tab?.title ?? '' }, !isBookmarked)}
            />
          </>
        )}
      </AddressField>
      <Downloads pane={pane} downloads={surface?.downloads ?? []} />
      <BrowserMenu pane={pane} hasPage={url !== ''} canReopenTab={surface?.canReopenTab === true} />
    </div>
  )
}

/** True for a moment after the counter has risen. */
function useJustRose(count: number | undefined): boolean {
  const [seen, setSeen] = useState(count)
  useEffect(() => {
    const timer = setTimeout(() => setSeen(count), COPIED_MS)
    return () => clearTimeout(timer)
  }, [count])
  if (seen === undefined && count !== undefined) setSeen(count)
  return seen !== undefined && count !== seen
}

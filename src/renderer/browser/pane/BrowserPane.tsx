import { X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { ChatToggle } from '../../files/ChatToggle'
import { useWorkbench } from '../../frame'
import { IconButton } from '../../ui'
import { addressOf } from '../model/addresses'
import { browserOf } from '../model/browser'
import { createPane, isPdf, shownTabOf, stripOf } from '../model/pane'
import { takeBrowserKey } from '../model/paneKeys'
import { Bars } from './Bars'
import './browser.css'
import { FindBar } from './FindBar'
import { PageArea } from './PageArea'
import { StatusLine } from './StatusLine'
import { TabStrip } from './TabStrip'
import { Toolbar } from './Toolbar'

/** The whole browser except its pages, which the main process lays over `PageArea`. */
export function BrowserPane({ onClose }: { onClose: () => void }) {
  const workbench = useWorkbench()
  const browser = browserOf(workbench)
  const [pane] = useState(() => createPane(workbench.bridge, browser))
  const known = useStore(browser.state)
  const isChatHidden = useStore(browser.hiddenChat.state)
  const isFinding = useStore(pane.state, state => state.isFinding)
  const isTabComing = useStore(pane.state, state => state.comingTab !== undefined)
  const section = useRef<HTMLElement>(null)
  const { surface } = known
  const shown = shownTabOf(known)
  const tab = isPdf(shown) ? undefined : shown

  useEffect(pane.refresh, [])

  const loadedUrl = tab && !tab.loading && !tab.loadError && !tab.pindrellProjectId && addressOf(tab)
  const title = tab?.title ?? ''
  useEffect(() => {
    if (loadedUrl) pane.noteVisit({ url: loadedUrl, title })
  }, [pane, loadedUrl, title])

  const noRoomSeq = surface?.noRoomSeq
  const toldSeq = useRef(noRoomSeq)
  useEffect(() => {
    if (toldSeq.current !== undefined && noRoomSeq !== toldSeq.current) pane.tellNoRoom()
    toldSeq.current = noRoomSeq
  }, [pane, noRoomSeq])

  // If the focused control has just disappeared, the next key is still meant for the browser.
  const hadFocus = section.current?.contains(document.activeElement)
  useEffect(() => {
    if (hadFocus && document.hasFocus() && document.activeElement === document.body) section.current?.focus()
  })

  return (
    <section
      ref={section}
      className="browser-pane"
      aria-label="Browser pane"
      tabIndex={-1}
      data-browser-view="true"
      data-hides-main-view={isChatHidden || undefined}
      onKeyDown={({ nativeEvent, target, currentTarget }) => {
        // React also reports keys from menus, which lie elsewhere in the page.
        if (currentTarget.contains(target as Node)) takeBrowserKey(pane, nativeEvent)
      }}
    >
      <header>
        <TabStrip
          pane={pane}
          tabs={stripOf(known)}
          activeId={shown?.id}
          askingIds={[...known.permissionAsks, ...known.loginAsks].map(({ tabId }) => tabId)}
        />
        <div className="browser-header-end">
          <ChatToggle hidden={isChatHidden} onToggle={browser.hiddenChat.toggle} />
          <IconButton size="small" label="Hide browser" icon={<X />} onClick={onClose} />
        </div>
      </header>
      <Toolbar pane={pane} tab={isTabComing ? undefined : tab} surface={surface} />
      <Bars pane={pane} tab={tab} permissionAsks={known.permissionAsks} loginAsks={known.loginAsks} />
      {tab && (isFinding || surface?.findOpen) && <FindBar key={tab.id} pane={pane} tab={tab} />}
      <PageArea pane={pane} shown={shown} pdfs={known.pdfs.tabs} isKnown={surface !== undefined} />
      <StatusLine surface={surface} />
    </section>
  )
}

import { EllipsisVertical } from 'lucide-react'
import { useStore } from 'zustand'
import { siteOf } from '../../../lib/browser/address'
import { shortcut } from '../../frame'
import { IconButton, Menu, MenuHeading, MenuItem, MenuLine, SubMenu } from '../../ui'
import { type KnownPage, shortAddress } from '../model/addresses'
import type { Pane } from '../model/pane'

const RECENT_PAGES = 30

export function BrowserMenu({
  pane,
  hasPage,
  canReopenTab,
}: {
  pane: Pane
  hasPage: boolean
  canReopenTab: boolean
}) {
  const { bookmarks, history } = useStore(pane.state)
  const recent = [...new Map(history.map(page => [page.url, page])).values()].slice(0, RECENT_PAGES)
  const forPage = (label: string, key: string, onSelect: () => void) => (
    <MenuItem shortcut={shortcut(key)} disabled={!hasPage} onSelect={onSelect}>
      {label}
    </MenuItem>
  )
  return (
    <Menu
      align="end"
      trigger={<IconButton label="Browser menu" icon={<EllipsisVertical />} />}
      onOpenChange={isOpen => isOpen && pane.refresh()}
    >
      <MenuItem shortcut={shortcut('T', { shift: true })} disabled={!canReopenTab} onSelect={pane.reopenTab}>
        Reopen closed tab
      </MenuItem>
      <SubMenu label="Bookmarks">
        <Pages pane={pane} pages={bookmarks} none="The star beside an address adds one." />
      </SubMenu>
      <SubMenu label="History">
        <Pages pane={pane} pages={recent} none="No page has been visited yet." />
      </SubMenu>
      <MenuLine />
      {/* Waits until the closing menu has given the focus back to its button. */}
      {forPage('Find in page', 'F', () => setTimeout(pane.openFind, 50))}
      {forPage('Zoom in', '+', () => pane.zoom('in'))}
      {forPage('Zoom out', '-', () => pane.zoom('out'))}
      {forPage('Actual size', '0', () => pane.zoom('reset'))}
      <MenuLine />
      <MenuItem onSelect={pane.importPasswords}>Import passwords from Chrome…</MenuItem>
    </Menu>
  )
}

function Pages({ pane, pages, none }: { pane: Pane; pages: KnownPage[]; none: string }) {
  if (pages.length === 0) return <MenuHeading>{none}</MenuHeading>
  return pages.map(({ url, title }) => (
    <MenuItem key={url} detail={title && siteOf(url)} onSelect={() => pane.go(url)}>
      <span className="browser-line">{title || shortAddress(url)}</span>
    </MenuItem>
  ))
}

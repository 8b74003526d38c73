import { X } from 'lucide-react'
import { useStore } from 'zustand'
import { siteOf } from '../../../lib/browser/address'
import { Button, EmptyState, IconButton } from '../../ui'
import { LargeGlobeIcon } from '../browserIcons'
import type { KnownPage } from '../model/addresses'
import type { Pane } from '../model/pane'

/** Shown in a blank tab: sites that the person is likely to want. */
export function StartScreen({ pane }: { pane: Pane }) {
  const { bookmarks, sites, importNote } = useStore(pane.state)
  return (
    <div className="browser-start">
      {bookmarks.length + sites.length === 0 && (
        <EmptyState icon={<LargeGlobeIcon />} title="Browse beside your chat">
          Type an address or a search above. Your bookmarks and the sites you visit will be here.
        </EmptyState>
      )}
      <Tiles
        pane={pane}
        heading="Bookmarks"
        pages={bookmarks}
        onRemove={page => pane.setBookmarked(page, false)}
      />
      <Tiles pane={pane} heading="Sites" pages={sites} onRemove={({ url }) => pane.forgetSite(url)} />
      <footer>
        <Button size="small" look="quiet" onClick={pane.importChromeBookmarksIntoPane}>
          Import bookmarks from Chrome
        </Button>
        <Button size="small" look="quiet" onClick={pane.importPasswords}>
          Import passwords from Chrome
        </Button>
        <output>{importNote}</output>
      </footer>
    </div>
  )
}

interface TilesProps {
  pane: Pane
  heading: string
  pages: KnownPage[]
  onRemove: (page: KnownPage) => void
}

function Tiles({ pane, heading, pages, onRemove }: TilesProps) {
  if (pages.length === 0) return null
  return (
    <section aria-label={heading}>
      <h3>{heading}</h3>
      <ul>
        {pages.map(page => {
          const site = siteOf(page.url)
          const name = page.title || site
          return (
            <li key={page.url}>
              <button
                type="button"
                className="browser-tile"
                title={page.url}
                onClick={({ metaKey, ctrlKey }) =>
                  metaKey || ctrlKey ? pane.openTab(page.url) : pane.go(page.url)
                }
                onAuxClick={({ button }) => button === 1 && pane.openTab(page.url)}
              >
                <b aria-hidden>{[...name][0]}</b>
                <span className="browser-line">{name}</span>
                <small className="browser-line">{site}</small>
              </button>
              <IconButton size="small" label={`Remove ${name}`} icon={<X />} onClick={() => onRemove(page)} />
            </li>
          )
        })}
      </ul>
    </section>
  )
}

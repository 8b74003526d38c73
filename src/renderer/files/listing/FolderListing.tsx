import { ChevronRight, FolderOpen } from 'lucide-react'
import { type CSSProperties, type KeyboardEvent, type Ref, useEffect, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { Button, EmptyState, SectionLoading, WindowedList } from '../../ui'
import { openErrorText } from '../../ui/plainErrorText'
import type { FileBrowserModel } from '../model/fileBrowser'
import { fileTint } from '../model/fileKinds'
import { type TreeRow, treeRows } from '../model/folderTree'
import './listing.css'

const ROW_HEIGHT = 28

export function FolderListing({ browser }: { browser: FileBrowserModel }) {
  const tree = useStore(browser.tree.state)
  const rows = useMemo(() => treeRows(tree), [tree])
  const { currentPath, entriesByDir, treeError } = tree

  if (!entriesByDir.has(currentPath))
    return treeError ? (
      <EmptyState
        isFailure
        title="This folder can’t be shown"
        action={<Button onClick={() => browser.tree.show(currentPath)}>Try again</Button>}
      >
        {openErrorText(treeError, 'It was moved or deleted, or its disk isn’t connected.')}
      </EmptyState>
    ) : (
      <SectionLoading />
    )

  return (
    <>
      {treeError && (
        <p className="files-error" role="alert">
          {openErrorText(treeError, 'This folder can’t be shown. It may have been moved or deleted.')}
        </p>
      )}
      {rows.length > 0 ? (
        <Rows key={currentPath} browser={browser} rows={rows} />
      ) : (
        <EmptyState
          icon={<FolderOpen />}
          title="This folder is empty"
          action={<Button onClick={browser.openNewFile}>Create a file</Button>}
        />
      )}
    </>
  )
}

function Rows({ browser, rows }: { browser: FileBrowserModel; rows: TreeRow[] }) {
  const holder = useRef<HTMLDivElement>(null)
  useEffect(() => {
    holder.current?.querySelector('[role="group"]')?.scrollTo({ top: browser.listing.scrollTop })
  }, [browser])

  const [cameFrom] = useState(() => browser.state.getState().cameFrom)
  const hasReturned = useRef(false)
  /** To the file that was left, as soon as its row is drawn. */
  function returnFocus(row: HTMLElement | null): void {
    if (!row || hasReturned.current) return
    hasReturned.current = true
    if (document.activeElement === document.body) row.focus({ preventScroll: true })
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the rows, which are buttons
    <div
      ref={holder}
      className="files-tree"
      onKeyDown={moveByKey}
      onScrollCapture={({ target }) => {
        browser.listing.scrollTop = (target as HTMLElement).scrollTop
      }}
    >
      <WindowedList
        label="Files and folders"
        items={rows}
        idOf={row => row.path}
        guessHeight={() => ROW_HEIGHT}
        renderRow={row => (
          <Row
            {...row}
            ref={row.path === cameFrom ? returnFocus : undefined}
            onPick={row.isDir ? browser.tree.toggle : browser.openFile}
          />
        )}
      />
    </div>
  )
}

const Row = ({
  path,
  name,
  isDir,
  depth,
  isExpanded,
  isLoading,
  ref,
  onPick,
}: TreeRow & { ref?: Ref<HTMLButtonElement>; onPick(path: string): void }) => (
  <button
    ref={ref}
    type="button"
    className="files-row"
    title={name}
    style={{ '--depth': depth } as CSSProperties}
    data-tint={isDir ? undefined : fileTint(name)}
    aria-expanded={isDir ? isExpanded : undefined}
    onClick={() => onPick(path)}
  >
    {isDir ? <ChevronRight /> : <i />}
    <span>{name}</span>
    {isLoading && '…'}
  </button>
)

function moveByKey(event: KeyboardEvent<HTMLElement>): void {
  const row = event.target as HTMLElement
  if (row.ariaExpanded === { ArrowLeft: 'true', ArrowRight: 'false' }[event.key]) row.click()
  const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
  if (!step) return
  event.preventDefault()
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('.files-row')]
  rows[rows.indexOf(row) + step]?.focus()
}

import { Maximize2, Minimize2, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { isMarkdownPath } from '../../../lib/docs/markdownPath'
import { wantsMainView } from '../../files/hiddenChat'
import { useActiveProject, useWorkbench } from '../../frame'
import { IconButton, Slot } from '../../ui'
import type { DocumentSession } from '../documentSession'
import { readDocTheme, readExpanded, readScrollPosition, writeDocTheme, writeExpanded } from '../preferences'
import { VersionHistoryToggle } from '../versions/VersionHistory'
import { DocumentTitle } from './DocumentTitle'
import { headerActions } from './headerActions'
import './overlay.css'
import { SessionEditor } from './SessionEditor'
import { ThemeMenu } from './ThemeMenu'
import { useDocWatch } from './useDocWatch'
import { useScrollPosition } from './useScrollPosition'

export interface MarkdownDocOverlayProps {
  session: DocumentSession
  takesFocus: boolean
  /** Nothing stands beside it, so it fills the window. */
  isAlone: boolean
  onClose: () => void
  onDiscard: () => void
}

/** One document from disk, beside the current view or in its place. */
export function MarkdownDocOverlay({
  session,
  takesFocus,
  isAlone,
  onClose,
  onDiscard,
}: MarkdownDocOverlayProps) {
  const { bridge, navigation } = useWorkbench()
  const projectPath = useActiveProject()?.path
  const path = useStore(session.state, state => state.path)
  const [theme, setTheme] = useState(readDocTheme)
  const [isExpanded, setExpanded] = useState(readExpanded)
  useEffect(
    () =>
      navigation.state.subscribe((now, before) => {
        if (wantsMainView(now, before)) setExpanded(false)
      }),
    [navigation],
  )
  // The caret begins at the top, and would pull the page away from where the person left it.
  const [autoFocus] = useState(() => takesFocus && readScrollPosition(path) === 0)
  const root = useRef<HTMLElement>(null)
  const surface = () => root.current!.querySelector<HTMLElement>('.docs-editor-surface')!
  useDocWatch(session, path)
  useScrollPosition(root, path)

  return (
    <section
      ref={root}
      className="docs-overlay"
      data-fills-window={isAlone || undefined}
      data-hides-main-view={(isExpanded && !isAlone) || undefined}
      data-palette={theme}
    >
      <header>
        <DocumentTitle session={session} />
        <Slot items={headerActions} session={session} surface={surface} />
        <ThemeMenu
          theme={theme}
          onChange={chosen => {
            setTheme(chosen)
            writeDocTheme(chosen)
          }}
        />
        {!isAlone && (
          <IconButton
            size="small"
            label={isExpanded ? 'Show beside the view' : 'Expand document'}
            icon={isExpanded ? <Minimize2 /> : <Maximize2 />}
            onClick={() => {
              setExpanded(!isExpanded)
              writeExpanded(!isExpanded)
            }}
          />
        )}
        <IconButton size="small" label="Close document" icon={<X />} onClick={onClose} />
      </header>
      <SessionEditor
        session={session}
        projectPath={projectPath}
        onDiscard={onDiscard}
        autoFocus={autoFocus}
        versionHistory={restore =>
          isMarkdownPath(path) && <VersionHistoryToggle bridge={bridge} path={path} onRestore={restore} />
        }
      />
    </section>
  )
}

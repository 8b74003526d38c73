/** The positions of the application's windows and what each shows, now and after a restart. */
import type { BrowserWindow, Rectangle, screen } from '../../../../shell'
import { cleanChatTabs } from '../../../lib/windows/layout/chatTabs'
import { cellRect, cellsOverlap, gridFor } from '../../../lib/windows/layout/grid'
import type { LayoutFile, SavedWindow } from '../../../lib/windows/layout/layoutFile'
import { clampToDisplay, newWindowBounds, validBounds } from '../../../lib/windows/layout/placement'
import type { ViewContext } from '../../../lib/windows/viewContext'
import { windowIdentifier, windowTargetArgs } from '../../../lib/windows/windowTarget'
import type { CreateWindow, WindowOptions } from '../mainWindows'
import { createLayoutSaver } from './layoutSaver'
import { createSplitWindows, type SplitAction, type SplitAnswer } from './splitWindows'

export interface WindowLayoutNeeds {
  screen: Pick<
    typeof screen,
    'getCursorScreenPoint' | 'getDisplayMatching' | 'getDisplayNearestPoint' | 'getPrimaryDisplay'
  >
  platform: NodeJS.Platform
  /** Undefined for a copy that saves no layout. */
  file?: LayoutFile
}

/** What a window's page has reported. */
export interface WindowState extends Pick<SavedWindow, 'projectId' | 'threadId' | 'draftOwner' | 'chatTabs'> {
  viewContext?: ViewContext
}

export type WindowLayout = ReturnType<typeof createWindowLayout>

export function createWindowLayout({ screen, platform, file }: WindowLayoutNeeds) {
  /** In the order of opening. */
  const tracked = new Map<BrowserWindow, WindowState>()
  /** Saved windows that open after the first one's page has loaded. A save meanwhile must include them. */
  let waiting: SavedWindow[] = []
  /** For a lost window, the one in its place. Until that one is there, both are open, and only one is saved. */
  const replacements = new WeakMap<BrowserWindow, BrowserWindow>()
  let hasLostWindowSinceSave = false

  const { save, scheduleSave, aboutToQuit, isQuitting, written } = createLayoutSaver(file, () => {
    hasLostWindowSinceSave = false
    const open = [...tracked].filter(([window]) => !tracked.has(replacements.get(window)!))
    return open.length > 0 ? [...open.map(savedForm), ...waiting] : []
  })
  const pairs = createSplitWindows({ screen, platform, scheduleSave })

  function savedForm([window, { viewContext: _, ...state }]: [BrowserWindow, WindowState]): SavedWindow {
    const maximized = window.isMaximized() || undefined
    return { bounds: window.getNormalBounds(), maximized, ...state, ...pairs.saved(window) }
  }

  function areaAtPointer(): Rectangle {
    const pointer = screen.getCursorScreenPoint()
    return (pointer ? screen.getDisplayNearestPoint(pointer) : screen.getPrimaryDisplay()).workArea
  }

  function forget(window: BrowserWindow): void {
    // Saves the last window's changes, as no later save could. Windows that close together stay in the file together.
    if (tracked.size === 1 && !hasLostWindowSinceSave) void save()
    hasLostWindowSinceSave = true
    pairs.close(window, isQuitting())
    tracked.delete(window)
    scheduleSave()
  }

  function pairAgain(saved: SavedWindow[], windows: BrowserWindow[]): void {
    for (const [at, { splitId, beforeSplit }] of saved.entries()) {
      const [one, other, third] = windows.filter((_, index) => saved[index]!.splitId === splitId)
      if (splitId && one && one === windows[at] && other && !third)
        pairs.connect(one, other, beforeSplit, splitId)
    }
  }

  return {
    save,
    scheduleSave,
    aboutToQuit,
    written,

    stateOf: (window: BrowserWindow): WindowState | undefined => tracked.get(window),
    /**
     * Also true for a saved window that isn't open yet. Without a file, the person's own windows may be open beside
     * these.
     */
    hasDraftOwner: (owner: string): boolean =>
      !file || [...tracked.values(), ...waiting].some(({ draftOwner }) => draftOwner === owner),
    incidentContext: (window: BrowserWindow) => tracked.get(window)?.viewContext ?? { view: 'unknown' },

    /** Null if the displays can't be read. */
    placeNew(options: WindowOptions): Rectangle | null {
      try {
        const bounds = validBounds(options.bounds)
        if (bounds) return clampToDisplay(screen, bounds)
        const area = validBounds(areaAtPointer())
        const open = [...tracked.keys()].map(window => window.getBounds())
        return area ? newWindowBounds(area, open) : null
      } catch {
        return null
      }
    },

    /** A plain new window opens the project in which the person is working. */
    targetArgs(options: WindowOptions): string[] {
      const isPlain = options.fresh && !options.projectId && !options.threadId
      const [, focused] = [...tracked].find(([window]) => window.isFocused()) ?? []
      return windowTargetArgs(isPlain ? { ...options, projectId: focused?.projectId } : options)
    },

    track(window: BrowserWindow, options: WindowOptions): void {
      tracked.set(window, {
        projectId: windowIdentifier(options.projectId),
        threadId: windowIdentifier(options.threadId),
        draftOwner: windowIdentifier(options.draftOwner) || undefined,
        chatTabs: cleanChatTabs(options.chatTabs),
      })
      if (options.maximized) window.maximize()
      for (const change of ['maximize', 'unmaximize', 'move', 'resize'] as const)
        window.on(change, scheduleSave)
      window.once('closed', () => forget(window))
    },

    /** The other windows open only after the first one's page has loaded. */
    openSaved(createWindow: CreateWindow): BrowserWindow {
      const saved = file?.read() ?? []
      const [own, ...others] = saved
      // A single window chooses its project as at every start.
      if (others.length === 0) return createWindow({ ...own, projectId: '', threadId: '' })
      waiting = others
      const first = createWindow(own)
      first.webContents.once('did-finish-load', () => {
        if (isQuitting()) return
        waiting = []
        pairAgain(saved, [first, ...others.map(options => createWindow(options))])
      })
      return first
    },

    /** Opens a window in place of a lost one, with the same content. */
    reopen(lost: BrowserWindow, createWindow: CreateWindow): void {
      const state = tracked.get(lost)
      const replacement = createWindow(state && savedForm([lost, state]))
      replacements.set(lost, replacement)
      pairs.replace(lost, replacement)
    },

    tile(): void {
      const area = areaAtPointer()
      const { columns, rows } = gridFor(tracked.size, area.width)
      for (const [index, window] of [...tracked.keys()].entries()) {
        window.restore()
        window.unmaximize()
        window.setBounds(cellRect(area, columns, rows, index))
        // Raises each in turn, so that the top edge of every window stays visible.
        if (cellsOverlap(area, columns, rows)) window.moveTop()
      }
    },

    focus: (index: number): void => [...tracked.keys()][index]?.show(),

    async splitView(
      window: BrowserWindow,
      action: SplitAction,
      createWindow: CreateWindow,
    ): Promise<SplitAnswer> {
      const state = tracked.get(window)
      if (!state) return { ok: false, error: 'This window is unavailable.' }
      return pairs.run(window, action, state.projectId, createWindow)
    },
  }
}

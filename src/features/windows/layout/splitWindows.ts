/** Two windows side by side. If one closes, the other gets its position from before the split. */
import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { BrowserWindow, Rectangle, screen } from '../../../../shell'
import { type Refusal, refuse } from '../../../lib/base/answers'
import { cellRect, MIN_WINDOW_HEIGHT, MIN_WINDOW_WIDTH } from '../../../lib/windows/layout/grid'
import { clampToDisplay } from '../../../lib/windows/layout/placement'
import type { CreateWindow } from '../mainWindows'
import { makeMovable } from './makeMovable'

export type SplitAction = 'status' | 'split' | 'swap'
export type SplitAnswer = { ok: true; paired: boolean } | Refusal

export interface SplitWindowsNeeds {
  screen: Pick<typeof screen, 'getDisplayMatching'>
  platform: NodeJS.Platform
  scheduleSave(): void
}

interface Half {
  partner: BrowserWindow
  splitId: string
  beforeSplit?: Rectangle
  /** The position from pairing or swapping. If the window is elsewhere, the person has moved it. */
  placed: Rectangle
}

const PAIRED = { ok: true, paired: true } as const

export function createSplitWindows({ screen, platform, scheduleSave }: SplitWindowsNeeds) {
  const halves = new Map<BrowserWindow, Half>()
  const moving = new Set<BrowserWindow>()

  async function run(
    window: BrowserWindow,
    action: SplitAction,
    projectId: string,
    createWindow: CreateWindow,
  ): Promise<SplitAnswer> {
    const partner = halves.get(window)?.partner
    switch (action) {
      case 'status':
        return { ok: true, paired: partner !== undefined }
      case 'split':
        return partner ? PAIRED : whileMoving([window], () => split(window, projectId, createWindow))
      case 'swap':
        if (!partner) return refuse('The other view has closed. Open Split view again.')
        return whileMoving([window, partner], () => swap(window, partner))
      default:
        return refuse('Unknown view action.')
    }
  }

  async function whileMoving(windows: BrowserWindow[], move: () => Promise<SplitAnswer>) {
    if (windows.some(window => moving.has(window))) return refuse('The views are still moving.')
    for (const window of windows) moving.add(window)
    try {
      return await move()
    } catch {
      return refuse('Nuvro could not move the views. Try again in a regular window.')
    } finally {
      for (const window of windows) moving.delete(window)
    }
  }

  async function split(window: BrowserWindow, projectId: string, createWindow: CreateWindow) {
    const { workArea } = screen.getDisplayMatching(window.getBounds())
    const left = cellRect(workArea, 2, 1, 0)
    const right = cellRect(workArea, 2, 1, 1)
    if (Math.min(left.width, right.width) < MIN_WINDOW_WIDTH || left.height < MIN_WINDOW_HEIGHT)
      return refuse('This display is too small to fit two Nuvro windows side by side.')
    const beforeSplit = window.getNormalBounds()
    await makeMovable(window, platform)
    if (window.isDestroyed()) return refuse('The window closed.')
    window.setBounds(left)
    try {
      connect(window, createWindow({ fresh: true, projectId, bounds: right }), beforeSplit)
    } catch (error) {
      window.setBounds(beforeSplit)
      throw error
    }
    return PAIRED
  }

  async function swap(window: BrowserWindow, partner: BrowserWindow) {
    await Promise.all([makeMovable(window, platform), makeMovable(partner, platform)])
    const half = halves.get(window)
    if (!half) return refuse('A view has closed.')
    // A window that is just leaving another state still reports that state's bounds as its current ones.
    const former = window.getNormalBounds()
    window.setBounds(partner.getNormalBounds())
    partner.setBounds(former)
    connect(window, partner, half.beforeSplit, half.splitId)
    return PAIRED
  }

  function connect(
    one: BrowserWindow,
    other: BrowserWindow,
    beforeSplit: Rectangle | undefined,
    splitId: string = randomUUID(),
  ): void {
    halves.set(one, { partner: other, splitId, beforeSplit, placed: one.getBounds() })
    halves.set(other, { partner: one, splitId, beforeSplit, placed: other.getBounds() })
    scheduleSave()
  }

  return {
    run,
    connect,

    /** The part of a window's pair that the layout file stores. */
    saved(window: BrowserWindow) {
      const half = halves.get(window)
      return half && { splitId: half.splitId, beforeSplit: half.beforeSplit }
    },

    /** Another window replaces this half of the pair. */
    replace(window: BrowserWindow, replacement: BrowserWindow): void {
      const half = halves.get(window)
      if (!half) return
      halves.delete(window)
      connect(replacement, half.partner, half.beforeSplit, half.splitId)
    },

    close(window: BrowserWindow, isQuitting: boolean): void {
      const partner = halves.get(window)?.partner
      if (!partner) return
      const { beforeSplit, placed } = halves.get(partner)!
      halves.delete(window)
      halves.delete(partner)
      if (!isQuitting && beforeSplit && isDeepStrictEqual(partner.getBounds(), placed))
        partner.setBounds(clampToDisplay(screen, beforeSplit))
    },
  }
}

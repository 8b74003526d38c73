/**
 * The bar at the top of the screen while a turn holds the computer. The shell has only ordinary windows: it has a title
 * bar, takes the focus when it opens, and other apps can cover it.
 */
import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import type { BrowserWindow, BrowserWindowOptions, Point, Rectangle, screen } from '../../../shell'
import { BAR_COLOR, BAR_TITLE, barAddress, PRESSED_TITLE } from './stopBarPage'

const COMPUTER_USE_BAR_SIZE = { width: 380, height: 44 }
const GAP_ABOVE = 8
/** The work doesn't wait longer for the bar. */
const OPENING_MS = 15_000

export interface StopBarNeeds {
  openWindow(options: BrowserWindowOptions): BrowserWindow
  screen: Pick<typeof screen, 'getDisplayMatching' | 'getPrimaryDisplay'>
  /** The numbers under which macOS knows the windows of this title. */
  windowNumbersTitled(title: string): Promise<number[]>
  pressed(): unknown
}

/** All but the window is known once its page has loaded. */
interface OpenBar {
  window: BrowserWindow
  width?: number
  place?: Point
  numbers?: number[]
}

export function createStopBar({ openWindow, screen, windowNumbersTitled, pressed }: StopBarNeeds) {
  let bar: OpenBar | undefined

  function placeOn(display?: Rectangle, width = COMPUTER_USE_BAR_SIZE.width) {
    const { workArea } = display ? screen.getDisplayMatching(display) : screen.getPrimaryDisplay()
    return {
      x: Math.round(workArea.x + (workArea.width - width) / 2),
      y: workArea.y + GAP_ABOVE,
    }
  }

  /** The bar follows the work to another display. */
  function moveTo(display?: Rectangle): void {
    const place = placeOn(display, bar?.width)
    if (!bar || (place.x === bar.place?.x && place.y === bar.place.y)) return
    bar.place = place
    bar.window.setBounds(place)
  }

  return {
    moveTo,

    /** Settles when it is there, and screenshots can leave it out. */
    async show(display?: Rectangle): Promise<void> {
      if (bar) return
      const window = openWindow({
        ...placeOn(display),
        ...COMPUTER_USE_BAR_SIZE,
        title: BAR_TITLE,
        backgroundColor: BAR_COLOR,
      })
      const opened: OpenBar = { window }
      bar = opened
      window.on('page-title-updated', (event, title) => {
        event.preventDefault()
        if (title === PRESSED_TITLE) pressed()
      })
      window.on('closed', () => {
        if (bar === opened) bar = undefined
      })

      async function prepare() {
        await window.loadURL(barAddress)
        // The browser may not allow so narrow a window, and counts its title bar as part of it.
        const measures = await window.webContents.executeJavaScript('[outerWidth, outerHeight - innerHeight]')
        const [width, titleBar] = measures as [number, number]
        if (bar !== opened) return
        opened.width = width
        window.setBounds({ width, height: COMPUTER_USE_BAR_SIZE.height + titleBar })
        moveTo(display)
        opened.numbers = await windowNumbersTitled(BAR_TITLE)
      }
      await Promise.race([prepare(), once(window, 'closed'), sleep(OPENING_MS, null, { ref: false })])
    },

    hide(): void {
      bar?.window.destroy()
      bar = undefined
    },

    windowIds: (): number[] => bar?.numbers ?? [],
  }
}

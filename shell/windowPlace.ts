/**
 * A window's position, size and state. What the application asks for is sent to the browser. What the person does with
 * the window has to be looked up, since the browser doesn't report it.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import { noteAttention, pollWhileAttended } from './attendedPoll'
import type { Engine, EngineWindow } from './browser/engine'
import { gone } from './browser/targets'
import type { Rectangle, Size } from './geometry'

export type WindowState = Protocol.Browser.WindowState

export interface Place {
  bounds: Rectangle
  state: WindowState
}

export type PlaceEvent =
  | 'move'
  | 'resize'
  | 'minimize'
  | 'restore'
  | 'maximize'
  | 'unmaximize'
  | 'enter-full-screen'
  | 'leave-full-screen'

export interface Native {
  engine: Engine
  window: EngineWindow
}

const LOOK_EVERY_MS = 1000
/** How long the system may take to move a window back to its previous place. */
const PUT_BACK_MS = 500

export class WindowPlace {
  readonly #native: Promise<Native>
  readonly #smallest: Size
  readonly #tell: (event: PlaceEvent) => void
  /** The window's place as last requested or seen. */
  #now: Place
  /** The place that the listeners know. */
  #told: Place
  #normalBounds: Rectangle
  /** Settles when the latest request is done. Requests are carried out one after the other. */
  #granted: Promise<unknown>
  #wishes = 0

  constructor(native: Promise<Native>, bounds: Rectangle, smallest: Size, tell: (event: PlaceEvent) => void) {
    this.#native = native
    this.#smallest = smallest
    this.#tell = tell
    this.#now = { bounds, state: 'normal' }
    this.#told = this.#now
    this.#normalBounds = bounds
    this.#granted = native.then(({ engine, window }) => void this.#follow(engine, window)).catch(gone)
  }

  get state(): WindowState {
    return this.#now.state
  }

  get bounds(): Rectangle {
    return { ...this.#now.bounds }
  }

  /** The window's bounds while it is neither maximized nor minimized nor in full screen. */
  get normalBounds(): Rectangle {
    return { ...this.#normalBounds }
  }

  move(wanted: Partial<Rectangle>): void {
    const bounds = { ...this.#now.bounds, ...wanted }
    this.#now = { ...this.#now, bounds }
    if (this.state === 'normal') this.#normalBounds = bounds
    const { x: left, y: top, width, height } = bounds
    this.#set({ left, top, width, height })
  }

  enter(windowState: WindowState): void {
    if (windowState === this.state) return
    // The browser can change from one special state to another only through the normal state.
    if (windowState !== 'normal' && this.state !== 'normal') this.#set({ windowState: 'normal' })
    this.#now = { ...this.#now, state: windowState }
    this.#set({ windowState })
  }

  /** Looks up the window's place at once. Returns the events that it has emitted. */
  refresh(): Promise<PlaceEvent[]> {
    return this.#look()
  }

  #set(bounds: Protocol.Browser.Bounds) {
    this.#wishes++
    this.#granted = this.#granted
      .then(async () => {
        const { window } = await this.#native
        const { browser, windowId } = window
        const { bounds: before } = await browser.send('Browser.getWindowBounds', { windowId })
        await browser.send('Browser.setWindowBounds', { windowId, bounds })
        if (bounds.windowState === 'normal') await putBack(window, before)
      })
      .catch(gone)
      .then(() => {
        this.#wishes--
        return this.#look()
      })
  }

  async #follow(engine: Engine, { closed }: EngineWindow) {
    await this.#look()
    // Nobody can move a window that isn't visible.
    if (engine.headless) return
    const stop = pollWhileAttended(() => this.#look(), LOOK_EVERY_MS)
    await closed
    stop()
  }

  async #look(): Promise<PlaceEvent[]> {
    const place = await this.#native.then(seen).catch(gone)
    // While a request is pending, the window counts as being where it was asked to be.
    if (!place || this.#wishes > 0) return []
    const before = this.#told
    // A minimized window keeps its bounds, whatever the system reports for it meanwhile.
    const now = place.state === 'minimized' ? { ...place, bounds: before.bounds } : place
    this.#now = now
    this.#told = now
    if (now.state === 'normal') this.#normalBounds = now.bounds
    const events = placeEvents(before, now)
    if (events.length > 0) noteAttention()
    for (const event of events) this.#tell(event)
    if (now.state === 'normal' && events.length === 0) this.#keepSize(now.bounds)
    return events
  }

  /** Enlarges a window that the person has made too small, once they have released its edge. */
  #keepSize({ width, height }: Rectangle) {
    const wanted = {
      width: Math.max(width, this.#smallest.width),
      height: Math.max(height, this.#smallest.height),
    }
    if (wanted.width !== width || wanted.height !== height) this.move(wanted)
  }
}

async function seen({ window: { browser, windowId } }: Native): Promise<Place> {
  const { bounds } = await browser.send('Browser.getWindowBounds', { windowId })
  const { left: x = 0, top: y = 0, width = 0, height = 0, windowState: state = 'normal' } = bounds
  return { bounds: { x, y, width, height }, state }
}

/** Waits until the system has moved a window back to its previous place. It would undo an earlier move. */
async function putBack({ browser, windowId }: EngineWindow, before: Protocol.Browser.Bounds) {
  const deadline = Date.now() + PUT_BACK_MS
  for (;;) {
    await sleep(30)
    const { bounds } = await browser.send('Browser.getWindowBounds', { windowId })
    const moved = bounds.left !== before.left || bounds.top !== before.top || bounds.width !== before.width
    if (moved || Date.now() > deadline) return
  }
}

const ENTERED = { minimized: 'minimize', maximized: 'maximize', fullscreen: 'enter-full-screen' } as const
const LEFT = { minimized: 'restore', maximized: 'unmaximize', fullscreen: 'leave-full-screen' } as const

function placeEvents(before: Place, now: Place): PlaceEvent[] {
  const events: PlaceEvent[] = []
  if (before.bounds.x !== now.bounds.x || before.bounds.y !== now.bounds.y) events.push('move')
  if (before.bounds.width !== now.bounds.width || before.bounds.height !== now.bounds.height)
    events.push('resize')
  if (before.state === now.state) return events
  if (before.state !== 'normal') events.push(LEFT[before.state])
  if (now.state !== 'normal') events.push(ENTERED[now.state])
  return events
}

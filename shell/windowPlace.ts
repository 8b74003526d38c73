/**
 * Where a window is on the screen. The application's wishes go to the browser; what the person does with the window is
 * looked up, since the browser doesn't tell.
 */
import type { Protocol } from 'devtools-protocol'
import type { Engine, EngineWindow } from './browser/engine'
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

const LOOK_EVERY_MS = 500

export class WindowPlace {
  readonly #native: Promise<Native>
  readonly #smallest: Size
  readonly #tell: (event: PlaceEvent) => void
  /** As last asked for or seen. */
  #now: Place
  /** As the listeners know it. */
  #told: Place
  #normalBounds: Rectangle

  constructor(native: Promise<Native>, bounds: Rectangle, smallest: Size, tell: (event: PlaceEvent) => void) {
    this.#native = native
    this.#smallest = smallest
    this.#tell = tell
    this.#now = { bounds, state: 'normal' }
    this.#told = this.#now
    this.#normalBounds = bounds
    this.#act(({ engine, window }) => this.#follow(engine, window))
  }

  get state(): WindowState {
    return this.#now.state
  }

  get bounds(): Rectangle {
    return { ...this.#now.bounds }
  }

  /** Its bounds while it is neither maximized nor minimized nor fills the screen. */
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
    // The browser goes from one special state to another only by way of the normal one.
    if (windowState !== 'normal' && this.state !== 'normal') this.#set({ windowState: 'normal' })
    this.#now = { ...this.#now, state: windowState }
    this.#set({ windowState })
  }

  #set(bounds: Protocol.Browser.Bounds) {
    this.#act(async ({ engine, window: { windowId } }) => {
      await engine.browser.send('Browser.setWindowBounds', { windowId, bounds })
      await this.#look(engine, windowId)
    })
  }

  #act(act: (native: Native) => unknown) {
    // A window that has closed meanwhile needs no place.
    void this.#native.then(act).catch(() => {})
  }

  async #follow(engine: Engine, { windowId, closed }: EngineWindow) {
    await this.#look(engine, windowId)
    // Nobody moves a window that nobody sees.
    if (engine.headless) return
    const timer = setInterval(() => this.#look(engine, windowId).catch(() => {}), LOOK_EVERY_MS)
    await closed
    clearInterval(timer)
  }

  async #look(engine: Engine, windowId: number) {
    const { bounds } = await engine.browser.send('Browser.getWindowBounds', { windowId })
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState: state = 'normal' } = bounds
    const before = this.#told
    // A minimized window keeps its place, whatever the system calls it meanwhile.
    const seen: Place = { bounds: state === 'minimized' ? before.bounds : { x, y, width, height }, state }
    this.#now = seen
    this.#told = seen
    if (state === 'normal') this.#normalBounds = seen.bounds
    for (const event of placeEvents(before, seen)) this.#tell(event)
    if (state === 'normal' && !placeEvents(before, seen).length) this.#keepSize(seen.bounds)
  }

  /** Once the person has let go of the window's edge. */
  #keepSize({ width, height }: Rectangle) {
    const wanted = {
      width: Math.max(width, this.#smallest.width),
      height: Math.max(height, this.#smallest.height),
    }
    if (wanted.width !== width || wanted.height !== height) this.move(wanted)
  }
}

const ENTERED = { minimized: 'minimize', maximized: 'maximize', fullscreen: 'enter-full-screen' } as const
const LEFT = { minimized: 'restore', maximized: 'unmaximize', fullscreen: 'leave-full-screen' } as const

export function placeEvents(before: Place, now: Place): PlaceEvent[] {
  const events: PlaceEvent[] = []
  if (before.bounds.x !== now.bounds.x || before.bounds.y !== now.bounds.y) events.push('move')
  if (before.bounds.width !== now.bounds.width || before.bounds.height !== now.bounds.height)
    events.push('resize')
  if (before.state === now.state) return events
  if (before.state !== 'normal') events.push(LEFT[before.state])
  if (now.state !== 'normal') events.push(ENTERED[now.state])
  return events
}

/**
 * The top document of a window, where the shell may draw and run scripts of its own. Menus, the browser's
 * notifications and the badge reach a window through here and know nothing else of how it is put together.
 */
import type { ProtocolSession } from './browser/protocolPipe'
import { evaluate } from './evaluate'
import type { BrowserWindow } from './window'

export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll'
export type ZoomStep = 'in' | 'out' | 'reset'

export interface WindowSurface {
  /**
   * Answers what the script leaves or promises; fails when the document goes meanwhile. Scripts share their globals
   * with each other and with nobody else.
   */
  run(script: string): Promise<unknown>
  /** Acts where the keyboard's focus is. */
  edit(command: EditCommand): Promise<unknown>
  zoom(step: ZoomStep): Promise<unknown>
}

const tops = new WeakMap<BrowserWindow, () => Promise<ProtocolSession>>()

/** Every window says once where its top document is. */
export function provideSurface(window: BrowserWindow, top: () => Promise<ProtocolSession>): void {
  tops.set(window, top)
}

export async function surfaceOf(window: BrowserWindow): Promise<WindowSurface> {
  const top = await tops.get(window)!()
  return {
    async run(script) {
      const { frameTree } = await top.send('Page.getFrameTree')
      const world = await top.send('Page.createIsolatedWorld', {
        frameId: frameTree.frame.id,
        worldName: 'shell',
      })
      return evaluate(top, script, world.executionContextId)
    },
    edit: command => top.send('Input.dispatchKeyEvent', { type: 'keyDown', commands: [command] }),
    // The protocol has no command for the zoom, but the browser answers its own keys.
    zoom: step =>
      top.send('Input.dispatchKeyEvent', {
        type: 'rawKeyDown',
        modifiers: process.platform === 'darwin' ? COMMAND : CONTROL,
        windowsVirtualKeyCode: ZOOM_KEYS[step],
        nativeVirtualKeyCode: ZOOM_KEYS[step],
      }),
  }
}

const CONTROL = 2
const COMMAND = 4
const ZOOM_KEYS = { in: 187, out: 189, reset: 48 }

/**
 * The top document of a window, where the shell may draw and run scripts of its own. Menus, the browser's notifications
 * and the badge use a window only through this, without knowing how it is built.
 */
import type { ProtocolSession } from './browser/protocolPipe'
import { evaluate } from './evaluate'
import type { BrowserWindow } from './window'

export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll'

export interface WindowSurface {
  /**
   * Runs a script and returns its result, after waiting for a promise. Fails if the document goes away meanwhile. The
   * scripts share their globals only with each other.
   */
  run(script: string): Promise<unknown>
  /** Runs an editing command where the keyboard's focus is. */
  edit(command: EditCommand): Promise<unknown>
}

const tops = new WeakMap<BrowserWindow, () => Promise<ProtocolSession>>()

/** To be called once for every window, to tell where its top document is. */
export function provideSurface(window: BrowserWindow, top: () => Promise<ProtocolSession>): void {
  tops.set(window, top)
}

export async function surfaceOf(window: BrowserWindow): Promise<WindowSurface> {
  const top = await tops.get(window)!()
  return {
    run: script => evaluate(top, script, 'shell'),
    edit: command => top.send('Input.dispatchKeyEvent', { type: 'keyDown', commands: [command] }),
  }
}

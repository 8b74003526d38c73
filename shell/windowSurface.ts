/**
 * The top document of a window, where the shell may draw and run scripts of its own. Menus, the browser's
 * notifications and the badge reach a window through here and know nothing else of how it is put together.
 */
import type { ProtocolSession } from './browser/protocolPipe'
import { evaluate } from './evaluate'
import type { BrowserWindow } from './window'

export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll'

export interface WindowSurface {
  /**
   * Answers what the script leaves or promises; fails when the document goes meanwhile. Scripts share their globals
   * with each other and with nobody else.
   */
  run(script: string): Promise<unknown>
  /** Acts where the keyboard's focus is. */
  edit(command: EditCommand): Promise<unknown>
}

const tops = new WeakMap<BrowserWindow, () => Promise<ProtocolSession>>()

/** Every window says once where its top document is. */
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

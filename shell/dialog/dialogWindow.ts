/**
 * A small window of the shell's own that shows one form after another. No page of the application can reach it, and
 * its own page has no scripts: the main process makes the markup and alone hears the answer.
 */
import type { Engine } from '../browser/engine'
import type { Rectangle, Size } from '../geometry'
import { type Html, html } from './html'
import { style } from './style'

export interface DialogWindow {
  /** Shows a form and waits for the person; nothing when they pressed Escape or closed the window. */
  ask(form: Html): Promise<FormAnswer | null>
  close(): Promise<void>
}

export interface FormAnswer {
  /** The value of the pressed button, or the name of the field in which the person pressed Enter or clicked twice. */
  pressed: string
  fields: URLSearchParams
}

export interface DialogWindowOptions {
  title: string
  /** Without the frame that the system may draw around it. */
  size: Size
  /** What the window is centred over. */
  over: Rectangle
}

const BACKGROUND = 'light-dark(#fffcf7, #0b0b0d)'

export async function openDialogWindow(engine: Engine, options: DialogWindowOptions): Promise<DialogWindow> {
  const { title, size } = options
  const window = await engine.openWindow({ title, bounds: centred(options), backgroundColor: BACKGROUND })
  return {
    async ask(form) {
      const { source } = html`<head><title>${title}</title><style>${style}</style></head><body>${form}</body>`
      const shown = window.page.send('Runtime.evaluate', {
        expression: `(${showForm})(${JSON.stringify(source)}, ${size.height})`,
        awaitPromise: true,
        returnByValue: true,
      })
      const answer = await Promise.race([shown, window.closed])
      if (!answer?.result.value) return null
      const [pressed, fields] = answer.result.value
      return { pressed, fields: new URLSearchParams(fields) }
    },
    close: () => window.close(),
  }
}

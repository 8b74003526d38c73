/**
 * A small window of the shell's own that shows one form after another. No page of the application can reach it, and its
 * forms have no scripts: only the main process makes the markup and gets the answer.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Engine, EngineWindow } from '../browser/engine'
import { gone } from '../browser/targets'
import { centred, keepInFront } from '../childWindow'
import { evaluate } from '../evaluate'
import type { Size } from '../geometry'
import { parseColor } from '../parseColor'
import { screen } from '../screen'
import type { BrowserWindow } from '../window'
import { type Html, html } from './html'
import { style } from './style'
import { holdAnswers, retype, typingPaused } from './typing'

export interface DialogWindow {
  /** Shows a form and waits for the person. Returns null if they pressed Escape or closed the window. */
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
  /** The window's size without the frame that the system may draw around it. */
  size: Size
  /** The dialog lies over this window, stays in front of it and closes with it. */
  parent?: DialogParent
  /** True if the dialog may open while the person is typing or clicking elsewhere. */
  unasked?: boolean
}

export type DialogParent = Pick<
  BrowserWindow,
  'getBackgroundColor' | 'getBounds' | 'isDestroyed' | 'on' | 'off' | 'webContents'
>

/** The name under which a dialog's page hands back a key. */
const HAND_BACK = 'handBack'

export async function openDialogWindow(engine: Engine, options: DialogWindowOptions): Promise<DialogWindow> {
  const { title, size, parent, unasked = false } = options
  if (unasked) await typingPaused()
  const ground = parent?.getBackgroundColor()
  const window = await engine.openWindow({
    title,
    bounds: centred(size, parent?.getBounds() ?? screen.getPrimaryDisplay().workArea),
    backgroundColor: ground ?? 'light-dark(#fffcf7, #0b0b0d)',
  })
  if (parent) keepInFront(window, parent)
  if (unasked) handKeysBack(window, parent)
  let isOpen = true
  void window.closed.then(() => {
    isOpen = false
  })
  return {
    async ask(form) {
      const hold = unasked ? `() => (${holdAnswers})(key => ${HAND_BACK}(key))` : 'undefined'
      const expression = `(${showForm})(${JSON.stringify(page(form))}, ${size.height}, ${hold}, '${schemeOf(ground)}')`
      while (isOpen) {
        try {
          const answer = await evaluate(window.page, expression)
          if (!answer) return null
          const [pressed, fields] = answer as [string, string]
          return { pressed, fields: new URLSearchParams(fields) }
        } catch {
          // The window has just closed, or the browser has reloaded its page. Then the form has to be shown again.
          await sleep(20)
        }
      }
      return null
    },
    close: () => window.close(),
  }
}

/** The person may have chosen another look for the application than the system's. */
function schemeOf(ground: string | undefined): string {
  if (!ground) return 'light dark'
  const { r, g, b } = parseColor(ground)
  return r + g + b < 384 ? 'dark' : 'light'
}

function handKeysBack({ page }: EngineWindow, parent: DialogParent | undefined) {
  page.on('Runtime.bindingCalled', ({ name, payload: key }) => {
    if (name === HAND_BACK) parent?.webContents.executeJavaScript(retype(key)).catch(gone)
  })
  page.send('Runtime.enable').catch(gone)
  page.send('Runtime.addBinding', { name: HAND_BACK }).catch(gone)
}

/** Returns the height at which nothing in a form has to scroll. */
export async function heightOf(engine: Engine, form: Html, width: number): Promise<number> {
  const hidden = await engine.hiddenPage()
  const expression = `(${measureForm})(${JSON.stringify(page(form))}, ${width})`
  return (await evaluate(hidden, expression)) as number
}

const page = (form: Html): string => html`<style>${style}</style>${form}`.source

// The scripts below run in pages.

const measureForm = `(markup, width) => {
  document.body.innerHTML = markup
  document.body.style.width = width + 'px'
  document.forms[0].style.height = 'auto'
  return document.forms[0].offsetHeight
}`

const showForm = `(markup, height, hold, scheme) => {
  document.documentElement.style.colorScheme = scheme
  document.body.innerHTML = markup
  // Some systems count their title bar as part of the window.
  if (innerHeight < height) resizeBy(0, height - innerHeight)
  const form = document.forms[0]
  const first = form.querySelector('[data-first]')
  const focus = () => {
    first.focus()
    first.select?.()
  }
  if (hold) hold().then(focus)
  else focus()
  // The second click of a double click, and a key that is still held, were meant for the previous form.
  let isPressed = false
  form.addEventListener('mousedown', ({ detail: clicks }) => (isPressed ||= clicks < 2), true)
  form.addEventListener('click', event => isPressed || event.detail < 2 || event.preventDefault(), true)
  return new Promise(resolve => {
    const answer = pressed => resolve([pressed, String(new URLSearchParams(new FormData(form)))])
    form.onsubmit = event => {
      event.preventDefault()
      answer(event.submitter.value)
    }
    form.onchange = event => event.target.matches('[data-answers]') && answer(event.target.name)
    form.ondblclick = event => event.target.closest('select') && answer(event.target.closest('select').name)
    onkeydown = event => {
      const presses = event.key === 'Enter' || (event.key === ' ' && event.target.closest('button'))
      if (event.repeat && presses) return event.preventDefault()
      if (event.key === 'Escape') resolve(null)
      if (event.key !== 'Enter' || event.target.closest('button')) return
      event.preventDefault()
      answer(event.target.name ?? '')
    }
  })
}`

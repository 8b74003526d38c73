/**
 * The system's clipboard, for plain text. Only the browser can access it, and answers later, so unlike Electron's these
 * functions return promises. Code that awaits them works with both.
 */
import type { ProtocolSession } from './browser/protocolPipe'
import { evaluate } from './evaluate'
import { runningEngine } from './startEngine'

let lastRead: Promise<unknown> = Promise.resolve()

export const clipboard = {
  async writeText(text: string): Promise<void> {
    const page = await clipboardPage()
    const copied = await evaluate(
      page,
      `document.oncopy = event => {
        event.clipboardData.setData('text/plain', ${JSON.stringify(text)})
        event.preventDefault()
      }
      document.execCommand('copy')`,
    )
    if (!copied) throw new Error('The text could not be put on the clipboard.')
  },

  /** Returns an empty text if the clipboard holds no text. */
  readText(): Promise<string> {
    // The calls run one after another, because all of them paste into the same page.
    const text = lastRead.then(paste, paste)
    lastRead = text
    return text
  },
}

/** Pages may ask for the clipboard's text only with a permission, but the person's own paste command needs none. */
async function paste(): Promise<string> {
  const page = await clipboardPage()
  await evaluate(
    page,
    `pasted = ''
    document.onpaste = event => { pasted = event.clipboardData.getData('text/plain') }`,
  )
  await page.send('Input.dispatchKeyEvent', { type: 'keyDown', commands: ['paste'] })
  return (await evaluate(page, 'pasted')) as string
}

async function clipboardPage(): Promise<ProtocolSession> {
  const engine = await runningEngine()
  const page = await engine.hiddenPage()
  // Only a page that has the focus copies and pastes.
  await page.send('Emulation.setFocusEmulationEnabled', { enabled: true })
  return page
}

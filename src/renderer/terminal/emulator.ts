/** Shows a terminal in an element, and adapts to its size and the page's theme. */
import { FitAddon } from '@xterm/addon-fit'
import { Terminal } from '@xterm/xterm'
import '@xterm/xterm/css/xterm.css'
import { terminalLimits } from '../../lib/terminal/limits'
import { emulatorLook } from './emulatorLook'

export function openEmulator(holder: HTMLElement): { terminal: Terminal; close(): void } {
  const terminal = new Terminal({
    scrollback: 10_000,
    lineHeight: 1.2,
    // Most programs choose their colours for a dark background.
    minimumContrastRatio: 4.5,
    ...emulatorLook(holder),
  })
  const measure = new FitAddon()
  terminal.loadAddon(measure)
  terminal.open(holder)
  terminal.attachCustomKeyEventHandler(event => !copiesSelection(event))

  function fitToHolder(): void {
    // While hidden it has no size, which its program must not be told.
    const size = holder.clientWidth > 0 && measure.proposeDimensions()
    if (!size || Number.isNaN(size.cols + size.rows)) return
    terminal.resize(
      Math.min(size.cols, terminalLimits.cols.max),
      Math.min(size.rows, terminalLimits.rows.max),
    )
  }
  fitToHolder()
  const sizes = new ResizeObserver(fitToHolder)
  sizes.observe(holder)
  const looks = new MutationObserver(() => {
    terminal.options = emulatorLook(holder)
    fitToHolder()
  })
  looks.observe(document.documentElement, { attributes: true })

  return {
    terminal,
    close() {
      sizes.disconnect()
      looks.disconnect()
      terminal.dispose()
    },
  }
}

/** Without a Command key, copying needs Shift too, as Control+C interrupts. */
function copiesSelection(event: KeyboardEvent): boolean {
  if (event.type !== 'keydown' || !event.ctrlKey || !event.shiftKey || event.code !== 'KeyC') return false
  event.preventDefault()
  document.execCommand('copy')
  return true
}

/**
 * Draws a menu over everything else in a window's top document. The menu is in a closed shadow root and consists only
 * of elements and text. So the document's policy needs no exception for it, and the document's scripts can't read it.
 */
import { createCascade } from './cascade'
import type { MenuRequest } from './rows'
import { style } from './style'

declare global {
  /** Returns the id of the chosen row. */
  var showMenu: (request: MenuRequest) => Promise<number | undefined>
  var closeMenu: (() => void) | undefined
}

/** Events that the page doesn't get while a menu is open. */
const KEPT_FROM_PAGE = ['keydown', 'keyup', 'pointerdown', 'pointerup', 'mousedown', 'click', 'contextmenu']

globalThis.showMenu = request =>
  new Promise(answer => {
    globalThis.closeMenu?.()
    const restoreSelection = rememberSelection()
    const { host, layer } = openLayer()
    const listening = new AbortController()
    const { signal } = listening

    function close(chosen?: number) {
      listening.abort()
      globalThis.closeMenu = undefined
      // This returns the focus to where it was.
      layer.close()
      host.remove()
      restoreSelection()
      answer(chosen)
    }
    const dismiss = () => close()
    globalThis.closeMenu = dismiss

    const cascade = createCascade(layer, request, close)
    layer.onkeydown = event => {
      event.preventDefault()
      if (event.key !== 'Alt') cascade.press(event.key)
    }
    // The menu closes only when Alt is released. Otherwise the page would get that event, and open the menu again.
    layer.onkeyup = ({ key }) => key === 'Alt' && dismiss()
    layer.onpointerdown = ({ target }) => target === layer && dismiss()
    layer.oncontextmenu = event => event.preventDefault()
    layer.onclose = () => signal.aborted || dismiss()
    for (const type of KEPT_FROM_PAGE) layer.addEventListener(type, event => event.stopPropagation())
    for (const type of ['blur', 'resize']) window.addEventListener(type, dismiss, { signal })
  })

function openLayer() {
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(style)
  root.adoptedStyleSheets = [sheet]
  const layer = root.appendChild(document.createElement('dialog'))
  layer.style.colorScheme = schemeOfWindow()
  document.documentElement.append(host)
  layer.showModal()
  return { host, layer }
}

/**
 * Tells from the window's background whether it is light or dark, because the person may have chosen another look than
 * the system's.
 */
function schemeOfWindow(): string {
  const ground = getComputedStyle(document.documentElement).backgroundColor
  const [, red, green, blue] = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(ground)?.map(Number) ?? []
  if (red === undefined) return 'light dark'
  return red + green! + blue! < 384 ? 'dark' : 'light'
}

/**
 * Returns a function that restores the selection. Fields keep theirs by themselves, but other text loses it with the
 * focus, and "Copy" would find nothing.
 */
function rememberSelection(): () => void {
  const selection = getSelection()
  if (!selection?.rangeCount || document.activeElement?.matches('input, textarea')) return () => {}
  const range = selection.getRangeAt(0).cloneRange()
  return () => {
    selection.removeAllRanges()
    selection.addRange(range)
  }
}

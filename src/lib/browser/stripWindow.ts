/**
 * A window that shows a site below a strip of our own buttons. The strip is a page without a bridge: a press changes
 * its title, which is all that we read, so no site can press a button.
 */
import type {
  BrowserWindow,
  BrowserWindowOptions,
  WebContents,
  WebContentsView,
  WebPreferences,
} from '../../../shell'
import { escapeHtml } from '../docs/markdown/markup'

export interface StripWindowShell {
  openWindow(options: BrowserWindowOptions): BrowserWindow
  createView(window: BrowserWindow, webPreferences: WebPreferences): WebContentsView
}

export interface StripWindowOptions {
  window: BrowserWindowOptions
  stripHeight: number
  site: WebPreferences
  /** Handlers by the button's id. */
  onPress: Record<string, () => unknown>
}

export interface Strip {
  text: string
  /** Shows a dot before the text. */
  isActive?: boolean
  buttons: { id: string; label: string; look?: 'danger' | 'primary' }[]
}

export interface StripWindow {
  window: BrowserWindow
  site: WebContents
  /** These two never fail: the site works without its strip. */
  showStrip(strip: Strip): Promise<void>
  setText(text: string): Promise<void>
}

const LOCKED: WebPreferences = {
  sandbox: true,
  contextIsolation: true,
  nodeIntegration: false,
  webSecurity: true,
}

export function openStripWindow(shell: StripWindowShell, options: StripWindowOptions): StripWindow {
  const { stripHeight, onPress } = options
  const window = shell.openWindow({
    ...options.window,
    backgroundColor: BACKGROUND,
    webPreferences: { ...options.window.webPreferences, ...LOCKED },
  })
  const view = shell.createView(window, { ...options.site, ...LOCKED })
  const strip = window.webContents
  const site = view.webContents

  function layOut(): void {
    const [width, height] = window.getContentSize()
    view.setBounds({ x: 0, y: stripHeight, width, height: Math.max(0, height - stripHeight) })
  }
  layOut()
  window.contentView.addChildView(view)
  window.on('resize', layOut)
  window.on('closed', () => site.close())
  window.on('page-title-updated', (event, title) => {
    event.preventDefault()
    for (const [id, act] of Object.entries(onPress)) if (title.startsWith(`${id}-`)) act()
  })
  strip.on('will-navigate', event => event.preventDefault())
  for (const page of [strip, site]) page.setWindowOpenHandler(() => ({ action: 'deny' }))

  return {
    window,
    site,
    showStrip: content =>
      strip
        .loadURL(`data:text/html;charset=utf-8,${encodeURIComponent(stripHtml(content, stripHeight))}`)
        .catch(() => {}),
    setText: text =>
      strip.executeJavaScript(`void (label.textContent = ${JSON.stringify(text)})`).catch(() => {}),
  }
}

/** Dark in both themes, so that it never reads as a part of the site. */
const BACKGROUND = '#141417'

const stripHtml = ({ text, isActive, buttons }: Strip, height: number): string => `<!doctype html>
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'; base-uri 'none'">
<title>Nuvro</title>
<style>
  body { margin: 0; overflow: hidden; background: ${BACKGROUND}; color: #ededef; color-scheme: dark;
    font: 13px -apple-system, "SF Pro Text", system-ui, sans-serif; user-select: none }
  header { display: flex; align-items: center; gap: 8px; height: ${height}px; padding: 0 12px 0 16px }
  i { flex: none; width: 8px; height: 8px; border-radius: 50%; background: #f59e0b }
  b { flex: 1; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; font-weight: 600 }
  button { flex: none; height: 28px; padding: 0 12px; border: 0; border-radius: 6px; background: #34343b; color: inherit;
    font: inherit; font-weight: 500 }
  button:hover { filter: brightness(1.15) }
  button:focus-visible { outline: 2px solid #ededef; outline-offset: 2px }
  .danger { background: #c2372d; color: #fff }
  .primary { background: #f59e0b; color: #17130f }
</style>
<header>
  ${isActive ? '<i></i>' : ''}<b id="label">${escapeHtml(text)}</b>
  ${buttons.map(({ id, label, look = '' }) => `<button id="${id}" class="${look}">${escapeHtml(label)}</button>`).join('')}
</header>
<script>
  for (const button of document.querySelectorAll('button'))
    button.onclick = ({ isTrusted }) => {
      if (isTrusted) document.title = button.id + '-' + (performance.timeOrigin + performance.now())
    }
</script>`

/** The Stop bar's page. It has no bridge: it tells of a press by changing its title. */

export const BAR_TITLE = 'Nuvro is using your computer'
export const PRESSED_TITLE = 'stop'
export const BAR_COLOR = '#1b1714'

export const barAddress = `data:text/html;charset=utf-8,${encodeURIComponent(`<!doctype html>
<html lang="en">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'">
<title>${BAR_TITLE}</title>
<style>
  html, body { height: 100%; margin: 0; overflow: hidden; background: ${BAR_COLOR}; color: #eae3d9 }
  body { box-sizing: border-box; display: flex; align-items: center; gap: 8px; padding: 0 8px 0 16px;
    font: 500 13px system-ui, sans-serif; white-space: nowrap; user-select: none }
  i { width: 8px; height: 8px; border-radius: 50%; background: #f59e0b }
  kbd { flex: 1; color: #a39b92; font: inherit }
  button { height: 28px; padding: 0 16px; border: 0; border-radius: 14px; background: #c93b2e; color: #fff;
    font: inherit; font-weight: 600; cursor: pointer }
</style>
<i></i>${BAR_TITLE}<kbd>Esc</kbd>
<button onclick="document.title = '${PRESSED_TITLE}'">Stop</button>`)}`

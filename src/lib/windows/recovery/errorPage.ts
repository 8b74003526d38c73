/** Shown by a window whose own page keeps crashing. It loads nothing and gets no bridge. */

/** The target of its button. The main process treats the attempt to go there as a request to reload. */
export const RELOAD_TARGET = 'about:blank#nuvro-reload'

const markup = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'">
<title>Nuvro needs to reload</title>
<style>
  body { display: grid; place-content: center; height: 100vh; margin: 0; background: #fff; color: #1c1b19; font: 14px/1.5 system-ui, sans-serif }
  main { max-width: 360px; padding: 24px; text-align: center }
  h1 { margin: 0; font-size: 20px; font-weight: 600 }
  p { margin: 8px 0 20px; color: #5f5c57 }
  button { padding: 8px 20px; border: 0; border-radius: 8px; outline-offset: 2px; background: #1c1b19; color: #fff; font: inherit; font-weight: 500 }
</style>
<main>
  <h1>Nuvro needs to reload</h1>
  <p>Nuvro stopped responding several times. Reload when you are ready to try again.</p>
  <button onclick="location.href = '${RELOAD_TARGET}'">Reload</button>
</main>`

export const ERROR_PAGE = `data:text/html;charset=utf-8,${encodeURIComponent(markup)}`

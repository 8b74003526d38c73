import { type Html, html } from '../dialog/html'

/**
 * Returns the document with which every window begins. Its background and title are in it from the first byte, because
 * its scripts arrive only after the first picture. Both are given in the address.
 */
export function hostDocument(address: URLSearchParams): Html {
  return html`<!doctype html>
<html lang="en" style="background: ${address.get('color') || 'Canvas'}">
  <head>
    <meta charset="utf-8">
    <meta name="color-scheme" content="light dark">
    <meta name="theme-color">
    <title>${address.get('title') || '\u2060'}</title>
    <style>
      html {
        overflow: hidden;
      }
      .view {
        position: fixed;
        inset: 0;
        width: 100%;
        height: 100%;
        outline: none;
      }
      /*
       * A hidden view stays in the document, or it would lose its page. It keeps its box, or it couldn't be captured.
       */
      .view:not(.shown) {
        opacity: 0;
        pointer-events: none;
      }
    </style>
    <script defer src="habits.js"></script>
    <script defer src="host.js"></script>
  </head>
  <body></body>
</html>
`
}

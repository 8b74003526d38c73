/**
 * A frame for HTML that isn't ours. Its inline scripts run, and reach neither the page, nor storage, nor the network.
 * A `srcdoc` would inherit the page's policy, which allows no inline script, so the frame loads a small document with a
 * policy of its own (`SANDBOX_POLICY`) and is handed the HTML as a message.
 */
export function createSandboxedFrame(html: string, title: string): HTMLIFrameElement {
  const frame = document.createElement('iframe')
  frame.sandbox.add('allow-scripts')
  frame.title = title
  frame.src = 'sandbox.html'
  // Where its colour scheme differs from that of its content, the browser paints a ground behind it.
  frame.style.cssText = 'display: block; width: 100%; border: 0; color-scheme: light'
  // Every time: a frame that is moved in the page loads anew.
  frame.addEventListener('load', () => frame.contentWindow?.postMessage({ sandboxedHtml: html }, '*'))
  return frame
}

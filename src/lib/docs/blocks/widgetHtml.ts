/** The HTML of a document that has scripts. It only ever runs in a frame of its own. */

export const isWidgetSource = (source: string): boolean => /<script[\s/>]/i.test(source)

/** An exported page carries this function's own code, so it may use nothing from outside itself. */
export function widgetFrameDocument(html: string, frameId: string): string {
  const style = `
html { margin: 0; padding: 0 }
*, *::before, *::after { box-sizing: border-box }
body { display: flex; flex-direction: column; align-items: center; justify-content: center; gap: 10px; min-height: 60px;
  margin: 0; padding: 8px 6px; background: transparent; color: #ebe7df; font: 14px/1.6 system-ui, sans-serif }
body > * { max-width: 100% }
a { color: #f0b23d }
button, input, select { font: inherit }
::-webkit-scrollbar { width: 8px; height: 8px }
::-webkit-scrollbar-thumb { border-radius: 4px; background: #f0b23d55 }`
  // The body is measured: the document's element is never lower than its frame, which could then only grow.
  const reporter = `(() => {
  const report = () => {
    try { parent.postMessage({ __mdFrame: ${JSON.stringify(frameId)}, height: Math.ceil(document.body.scrollHeight) }, '*') } catch {}
  }
  report()
  addEventListener('load', report)
  if (window.ResizeObserver) new ResizeObserver(report).observe(document.documentElement)
  for (const delay of [150, 600, 1500]) setTimeout(report, delay)
})()`
  return `<!doctype html><html><head><meta charset="utf-8"><style>${style}</style></head><body>${html}<script>${reporter}</script></body></html>`
}

/** Why a fragment looks cut off; empty when it looks whole. */
export function describeIncompleteHtml(fragment: string): string {
  const html = fragment.trim()
  const count = (pattern: string) => html.match(new RegExp(pattern, 'gi'))?.length ?? 0
  const unclosed = (name: string) => count(`<${name}[\\s>]`) - count(`</${name}`)
  if (!html.includes('<')) return 'no HTML at all'
  if (unclosed('style') !== 0) return 'an unclosed <style> tag'
  if (unclosed('script') !== 0) return 'an unclosed <script> tag'
  if (unclosed('div') > 0) return 'more <div> opens than closes'
  return html.endsWith('>') ? '' : 'an ending cut off mid-tag'
}

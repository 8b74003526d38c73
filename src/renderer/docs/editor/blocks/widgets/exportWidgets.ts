/** Widgets in an exported page: each travels as text in an empty holder, and a small loader makes the frames there. */
import { widgetFrameDocument } from '../../../../../lib/docs/blocks/widgetHtml'
import { TALLEST_WIDGET } from './mountWidgets'

const WIDGET = '[data-md-html-live]'

/** `copy` is a clone of `root` that has all its widgets still. */
export function encodeWidgetsForExport(root: HTMLElement, copy: HTMLElement): void {
  const live = root.querySelectorAll<HTMLElement>(WIDGET)
  copy.querySelectorAll<HTMLElement>(WIDGET).forEach((holder, at) => {
    const bytes = new TextEncoder().encode(live[at]?.dataset.mdBlockRaw)
    const height = live[at]?.querySelector('iframe')?.offsetHeight
    holder.replaceChildren()
    delete holder.dataset.mdBlockRaw
    holder.dataset.mdWidgetB64 = btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))
    if (height) holder.dataset.mdWidgetH = String(height)
  })
}

/** The code of the script that follows the article of a page with holders. */
export const widgetLoaderCode = (): string =>
  `(${bootExportWidgets})(${TALLEST_WIDGET}, ${widgetFrameDocument})`.replace(/<\/script/gi, '<\\/script')

/** Runs in the exported page, so it may use nothing from outside itself. */
function bootExportWidgets(tallest: number, frameDocument: typeof widgetFrameDocument): void {
  const nonce = document.currentScript?.nonce
  const frames = new Map<string, HTMLIFrameElement>()
  document.querySelectorAll<HTMLElement>('[data-md-widget-b64]').forEach((holder, at) => {
    try {
      const bytes = Uint8Array.from(atob(holder.dataset.mdWidgetB64!), letter => letter.charCodeAt(0))
      const source = new TextDecoder('utf-8', { fatal: true }).decode(bytes)
      if (!source) return
      const id = `mdw-${at}`
      const html = frameDocument(source, id)
      const height = Number.parseInt(holder.dataset.mdWidgetH ?? '', 10)
      const frame = document.createElement('iframe')
      frame.sandbox.add('allow-scripts')
      frame.setAttribute('scrolling', 'no')
      frame.title = 'Interactive'
      frame.dataset.mdFrame = id
      frame.style.cssText = `display:block;width:100%;border:0;color-scheme:light;height:${height > 0 ? height : 300}px`
      frame.srcdoc = nonce
        ? html.replace(/<script(?=[\s/>])(?![^>]*nonce=)/gi, tag => `${tag} nonce="${nonce}"`)
        : html
      holder.replaceChildren(frame)
      frames.set(id, frame)
    } catch {
      // A holder that can't be decoded stays empty, and shows its placeholder.
    }
  })
  addEventListener('message', ({ data }) => {
    if (typeof data?.__mdFrame !== 'string' || typeof data.height !== 'number') return
    const frame = frames.get(data.__mdFrame)
    const applied = frame && data.height > 0 ? `${Math.min(tallest, Math.round(data.height) + 2)}px` : ''
    if (frame && applied) frame.style.height = applied
    if (parent !== window)
      parent.postMessage({ __mdDocWidget: { frame: data.__mdFrame, height: data.height, applied } }, '*')
  })
}

/** The one HTML text that is printed, uploaded or published. It needs no stylesheet and no script of the application. */
import { escapeHtml } from '../../../lib/docs/markdown/markup'
import { widgetLoaderCode } from '../editor/blocks/widgets/exportWidgets'
import { DOC_PRINT_CSS, SLIDE_PRINT_CSS } from './printCss'

export function buildExportDocument(body: string, title: string, { slides = false } = {}): string {
  const article = slides ? splitHtmlIntoSlides(body) : body
  return [
    '<!doctype html><html><head><meta charset="utf-8">',
    `<title>${escapeHtml(title || 'document')}</title>`,
    `<style>${DOC_PRINT_CSS}${slides ? SLIDE_PRINT_CSS : ''}</style>`,
    `</head><body><article class="doc">${article}</article>`,
    article.includes('data-md-widget-b64') ? `<script>${widgetLoaderCode()}</script>` : '',
    '</body></html>',
  ].join('')
}

function splitHtmlIntoSlides(body: string): string {
  const template = document.createElement('template')
  template.innerHTML = body
  const newSlide = () =>
    Object.assign(template.content.ownerDocument.createElement('section'), { className: 'slide' })
  const slides = [newSlide()]
  for (const node of Array.from(template.content.childNodes)) {
    if (node instanceof Element && node.matches('hr[data-md-hr]')) slides.push(newSlide())
    else slides.at(-1)!.append(node)
  }
  return slides
    .filter(slide => slide.textContent.trim() || slide.querySelector('svg, img, table, [data-md-block]'))
    .map(slide => slide.outerHTML)
    .join('')
}

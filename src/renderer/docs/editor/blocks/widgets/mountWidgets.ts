/** A block of HTML that has a script runs in a sandboxed frame. Whatever it does there, its source is what gets saved. */
import { recordOf } from '../../../../../lib/base/json/fields'
import { isWidgetSource, widgetFrameDocument } from '../../../../../lib/docs/blocks/widgetHtml'
import { createSandboxedFrame } from '../../../../ui/sandboxedFrame'
import { element } from '../../editing/caret'
import { blockButton } from '../blockDisplay'

export const TALLEST_WIDGET = 1600

export function mountHtmlWidget(block: HTMLElement, { canRemove }: { canRemove: boolean }): void {
  const source = block.dataset.mdBlockRaw ?? ''
  if (block.dataset.mdHtmlLive || !isWidgetSource(source)) return
  block.dataset.mdHtmlLive = '1'
  const id = `mdhtml-${Math.random().toString(36).slice(2, 10)}`
  const frame = createSandboxedFrame(widgetFrameDocument(source, id), 'Interactive')
  frame.dataset.mdFrame = id
  frame.setAttribute('scrolling', 'no')
  frame.style.height = '300px'
  const chip = Object.assign(element('div', 'Interactive'), { className: 'md-interactive-chip' })
  const remove = Object.assign(blockButton('remove', '✕', 'Remove this widget'), {
    className: 'md-interactive-remove',
  })
  block.replaceChildren(chip, ...(canRemove ? [remove] : []), frame)
  // One listener serves the whole page: adding it again does nothing.
  addEventListener('message', applyWidgetFrameHeight)
}

/** A frame may size itself and no other. */
function applyWidgetFrameHeight({ data, source }: MessageEvent): void {
  const { __mdFrame: id, height } = recordOf(data)
  if (typeof height !== 'number' || !(height > 0)) return
  for (const frame of document.querySelectorAll<HTMLIFrameElement>('iframe[data-md-frame]'))
    if (frame.contentWindow === source && frame.dataset.mdFrame === id)
      frame.style.height = `${Math.min(TALLEST_WIDGET, Math.round(height) + 2)}px`
}

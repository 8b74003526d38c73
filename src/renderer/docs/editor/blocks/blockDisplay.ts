/** What a special block shows while it works and afterwards. Only a new fence is an edit. */
import type { EmbedConfig } from '../../../../lib/docs/markdown/embeds'
import { element } from '../editing/caret'
import { drawMarkdown } from '../roundTrip/drawMarkdown'
import { withoutEdits } from '../roundTrip/editWatch'
import type { Surface } from '../surface'
import { writeBlockFence } from './blockConfig'

export const partOf = <Part extends HTMLElement = HTMLElement>(block: HTMLElement, name: string) =>
  block.querySelector<Part>(`[data-md-block-${name}]`)

/** One undo step. The element stays, so whatever runs for the block goes on. */
export function rewriteBlock(block: HTMLElement, surface: Surface, config: EmbedConfig): void {
  const hadFocus = block.contains(document.activeElement)
  surface.edit(() => {
    writeBlockFence(block, config)
    const card = drawMarkdown(block.dataset.mdBlockRaw!).querySelector('[data-md-block-card]')!
    withoutEdits(surface.root, () => block.replaceChildren(card))
    delete block.dataset.mdBlockHydrated
  })
  if (hadFocus) (partOf(block, 'generate') ?? surface.root).focus({ preventScroll: true })
}

export function replaceBlock(block: HTMLElement, surface: Surface, markdown: string): void {
  const hadFocus = block.contains(document.activeElement)
  surface.edit(() => block.replaceWith(drawMarkdown(markdown)))
  if (hadFocus) surface.root.focus({ preventScroll: true })
}

/** A block that is drawn live has no card, and gets the line below its picture. */
export function showInBlock(block: HTMLElement, { root }: Surface, name: string, text: string): void {
  withoutEdits(root, () => {
    const part = partOf(block, name) ?? block.appendChild(element('span'))
    part.toggleAttribute(`data-md-block-${name}`, true)
    if (name === 'error') part.role = 'alert'
    part.textContent = text
  })
}

export const isBusy = (block: HTMLElement): boolean => block.dataset.mdBlockBusy !== undefined

export function showBusy(block: HTMLElement, isWorking: boolean): void {
  if (isWorking) block.dataset.mdBlockBusy = '1'
  else delete block.dataset.mdBlockBusy
  const control = partOf(block, 'generate')
  control?.toggleAttribute('data-md-generating', isWorking)
  control?.setAttribute('aria-busy', String(isWorking))
}

/** A model's answer, to be read: nothing in it is a field, a control or a block of the document. */
export function drawResult(markdown: string): HTMLElement {
  const result = element('div', drawMarkdown(markdown))
  result.className = 'docs-block-result'
  for (const button of result.querySelectorAll('button')) button.remove()
  for (const box of result.querySelectorAll('input')) box.disabled = true
  for (const inner of result.querySelectorAll('*'))
    for (const name of inner.getAttributeNames())
      if (/^(contenteditable|data-md-(block|html))/.test(name)) inner.removeAttribute(name)
  return result
}

export function blockButton(
  action: string,
  text: string,
  ariaLabel = text,
  title = ariaLabel,
): HTMLButtonElement {
  const button = Object.assign(element('button', text), { type: 'button', title, ariaLabel })
  button.setAttribute(`data-md-block-${action}`, '')
  return button
}

/** For fields inside a block: what is typed there is not the editor's business. */
export function keepEventsInside(holder: HTMLElement): void {
  for (const name of ['keydown', 'beforeinput', 'input', 'paste', 'copy', 'cut', 'click'])
    holder.addEventListener(name, event => event.stopPropagation())
}

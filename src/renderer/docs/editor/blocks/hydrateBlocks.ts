import { hasText } from '../../../../lib/base/json/fields'
import { EDITABLE_KINDS } from '../../../../lib/docs/blocks/dataBlockEdit'
import { element } from '../editing/caret'
import { withoutEdits } from '../roundTrip/editWatch'
import { sanitizeRenderedHtml } from '../roundTrip/sanitize'
import type { Surface } from '../surface'
import { blockBody, blockConfig, blockKind, isGenuine, SPECIAL_BLOCK } from './blockConfig'
import { blockButton, drawResult, partOf } from './blockDisplay'
import { specialBlocks } from './specialBlocks'
import { mountHtmlWidget } from './widgets/mountWidgets'
import './blocks.css'

/** Brings the special blocks that are new to life. Their fences stay as they are, so the text doesn't change. */
export function hydrateBlocks(surface: Surface): void {
  withoutEdits(surface.root, () => {
    for (const block of freshBlocks(surface.root)) {
      drawBlock(block)
      if (block.dataset.mdBlock) addBlockControls(block)
      specialBlocks[blockKind(block)]?.mount?.(block, surface)
    }
  })
}

/** For a view that only shows a document, such as its slides: widgets run and size themselves, nothing has controls. */
export function hydrateReadOnly(root: HTMLElement): void {
  for (const block of freshBlocks(root)) {
    drawBlock(block)
    if (!block.dataset.mdBlock) mountHtmlWidget(block, { canRemove: false })
    for (const button of block.querySelectorAll('button')) button.remove()
    partOf(block, 'prompt')?.removeAttribute('contenteditable')
  }
}

const freshBlocks = (root: HTMLElement) =>
  Array.from(
    root.querySelectorAll<HTMLElement>(`:is(${SPECIAL_BLOCK}):not([data-md-block-hydrated])`),
  ).filter(isGenuine)

function drawBlock(block: HTMLElement): void {
  const { render, result } = specialBlocks[blockKind(block)] ?? {}
  const html = render?.(blockBody(block))
  const markdown = result?.(blockConfig(block))
  block.dataset.mdBlockHydrated = html || markdown ? 'live' : 'placeholder'
  if (html) block.replaceChildren(sanitizeRenderedHtml(html))
  if (markdown) block.append(drawResult(markdown))
  // The picture may be named by a path, like any other.
  if (block.dataset.mdBlock === 'image') block.querySelector('img')?.setAttribute('data-md-image', '')
}

/** Puts them into the card's row or, on a live block, along its top edge. */
export function addBlockControls(block: HTMLElement): void {
  if (partOf(block, 'remove')) return
  const kind = blockKind(block)
  const isLive = block.dataset.mdBlockHydrated === 'live'
  const canRerun = (kind === 'chart' || kind === 'image') && hasText(blockConfig(block).prompt)

  const controls = element('span')
  controls.className = 'docs-block-controls'
  if (isLive && specialBlocks[kind]?.result)
    controls.append(blockButton('apply', 'Keep as text', undefined, 'Put the result in place of this block'))
  if (EDITABLE_KINDS.some(editable => editable === kind))
    controls.append(blockButton('edit', 'Edit', `Edit this ${kind}`))
  if (isLive && canRerun)
    controls.append(blockButton('generate', '↻', 'Regenerate this block', 'Re-run this prompt'))
  if (isLive && kind === 'csv')
    controls.append(blockButton('promote', 'Make editable', 'Turn this CSV into an editable table'))
  controls.append(
    blockButton('duplicate', '⧉', 'Duplicate this block'),
    blockButton('remove', '✕', 'Remove this block'),
  )
  ;(partOf(block, 'card') ?? block).append(controls)
}

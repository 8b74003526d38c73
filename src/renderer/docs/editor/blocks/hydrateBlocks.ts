import { element } from '../editing/caret'
import { withoutEdits } from '../roundTrip/editWatch'
import { sanitizeRenderedHtml } from '../roundTrip/sanitize'
import type { Surface } from '../surface'
import { blockBody, blockConfig, blockKind, isGenuine, SPECIAL_BLOCK } from './blockConfig'
import { type BlockAction, specialBlocks } from './specialBlocks'

/** Brings the special blocks that are new to life. Their fences stay as they are, so the text doesn't change. */
export function hydrateBlocks(surface: Surface): void {
  const fresh = surface.root.querySelectorAll<HTMLElement>(
    `:is(${SPECIAL_BLOCK}):not([data-md-block-hydrated])`,
  )
  withoutEdits(surface.root, () => {
    for (const block of Array.from(fresh).filter(isGenuine)) {
      const { render, mount } = specialBlocks[blockKind(block)] ?? {}
      const html = render?.(blockBody(block))
      block.dataset.mdBlockHydrated = html ? 'live' : 'placeholder'
      if (html) block.replaceChildren(sanitizeRenderedHtml(html))
      if (block.dataset.mdBlock) addBlockControls(block)
      mount?.(block, surface)
    }
  })
}

/** In the row of its card or, on a block that is drawn live, along its top edge. */
export function addBlockControls(block: HTMLElement): void {
  if (block.querySelector('[data-md-block-remove]')) return
  const kind = blockKind(block)
  const isLive = block.dataset.mdBlockHydrated === 'live'
  const { prompt } = blockConfig(block)
  const canRerun = (kind === 'chart' || kind === 'image') && typeof prompt === 'string' && prompt.trim()

  const controls = element('span')
  controls.className = 'docs-block-controls'
  if (isLive && canRerun)
    controls.append(control('generate', '↻', 'Regenerate this block', 'Re-run this prompt'))
  if (isLive && kind === 'csv')
    controls.append(control('promote', 'Make editable', 'Turn this CSV into an editable table'))
  controls.append(
    control('duplicate', '⧉', 'Duplicate this block'),
    control('remove', '✕', 'Remove this block'),
  )
  ;(block.querySelector('[data-md-block-card]') ?? block).append(controls)

  for (const action of ['generate', 'handoff', 'steer'] as const)
    if (!specialBlocks[kind]?.actions?.[action])
      block.querySelector(`[data-md-block-${action}]`)?.setAttribute('disabled', '')
}

function control(action: BlockAction, text: string, ariaLabel: string, title = ariaLabel): HTMLElement {
  const button = Object.assign(element('button', text), { type: 'button', title, ariaLabel })
  button.setAttribute(`data-md-block-${action}`, '')
  return button
}

/** Turns blocks that were drawn for the editor into something that is only looked at: a slide, or an exported page. */
import { blockConfig, blockKind } from '../editor/blocks/blockConfig'

const UNRUN_DROP_KINDS = ['ask', 'image', 'mission']

const CONTROLS = '.docs-block-controls, [data-md-block] :is(button, form), [data-md-block-task-note]'

export function makeReadOnly(root: HTMLElement): void {
  dropUnrunBlocks(root)
  for (const control of root.querySelectorAll(CONTROLS)) control.remove()
  for (const prompt of root.querySelectorAll('[data-md-block-prompt]'))
    if (!prompt.textContent.trim()) prompt.remove()
  for (const editable of root.querySelectorAll('[contenteditable]'))
    editable.removeAttribute('contenteditable')
  for (const box of root.querySelectorAll<HTMLInputElement>('input[data-md-task]')) {
    // A click has changed the property only, and HTML is written from attributes.
    box.defaultChecked = box.checked
    box.tabIndex = -1
  }
}

/** A mission that ran, failed or became a task has something to tell, and stays. */
function dropUnrunBlocks(root: HTMLElement): void {
  const cards = root.querySelectorAll<HTMLElement>('[data-md-block]:not([data-md-block-hydrated="live"])')
  for (const card of cards) {
    const kind = blockKind(card)
    if (UNRUN_DROP_KINDS.includes(kind) && !(kind === 'mission' && hasBegun(card))) card.remove()
  }
}

function hasBegun(mission: HTMLElement): boolean {
  const { status, taskRef, error } = blockConfig(mission)
  return Boolean((typeof status === 'string' && status !== 'ready') || taskRef || error)
}

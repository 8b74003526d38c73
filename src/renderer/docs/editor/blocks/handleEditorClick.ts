import { validateExternalUrl } from '../../../../lib/base/text/webAddress'
import { caretToLineAtEnd } from '../editing/blockKinds'
import { duplicateBlock } from '../editing/moveBlocks'
import type { Surface, SurfaceHost } from '../surface'
import { blockKind, isGenuine, SPECIAL_BLOCK } from './blockConfig'
import { BLOCK_ACTIONS, type SpecialBlock, specialBlocks } from './specialBlocks'

const commonActions: SpecialBlock['actions'] = {
  duplicate: (block, surface) => surface.edit(() => duplicateBlock(block)),
  remove(block, surface) {
    surface.edit(() => block.remove())
    // The button had the focus, and undo should be one key away.
    surface.root.focus({ preventScroll: true })
  },
}

export function handleEditorClick(event: MouseEvent, surface: Surface): void {
  const { target } = event
  if (!(target instanceof Element)) return
  const action = BLOCK_ACTIONS.find(name => target.closest(`[data-md-block-${name}]`))
  const block = target.closest<HTMLElement>(SPECIAL_BLOCK)
  const link = target.closest('a, area')
  if (target.matches('input[data-md-task]')) reportCheckBox(event, surface)
  else if (action && block && isGenuine(block)) {
    const act = specialBlocks[blockKind(block)]?.actions?.[action] ?? commonActions?.[action]
    act?.(block, surface)
  } else if (link) followLink(event, link, surface)
  else if (target === surface.root && isBelowText(event, surface.root)) caretToLineAtEnd(surface.root)
}

/** A check box changes no element, and has its final state only once the click is over. */
function reportCheckBox({ detail }: MouseEvent, surface: Surface): void {
  surface.gather()
  // Or the next space that the person types would press the box again.
  if (detail > 0) surface.root.focus({ preventScroll: true })
  requestAnimationFrame(surface.flush)
}

/** In text that can be edited a plain click places the caret. The page itself never goes anywhere. */
function followLink(event: MouseEvent, link: Element, { host }: Surface): void {
  event.preventDefault()
  const address = validateExternalUrl(link.getAttribute('href'))
  const isEditable = link instanceof HTMLElement && link.isContentEditable
  if (address && (event.metaKey || event.ctrlKey || !isEditable)) void open(address, host)
}

/** An address of mail leads nowhere without a mail program. */
async function open(address: string, { bridge, tell }: SurfaceHost): Promise<void> {
  const isOpened = await bridge.openExternal(address).catch(() => false)
  if (!isOpened) tell(`No program here opens ${address}`)
}

const isBelowText = ({ clientY }: MouseEvent, root: HTMLElement) =>
  getSelection()?.isCollapsed && clientY > (root.lastElementChild?.getBoundingClientRect().bottom ?? 0)

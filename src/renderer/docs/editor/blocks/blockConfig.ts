/** The fence that a special block carries. Whatever the block shows, this is what gets saved. */
import { configFence, type EmbedConfig, fenceBody, fenceConfig } from '../../../../lib/docs/markdown/embeds'

export const SPECIAL_BLOCK = '[data-md-block], [data-md-html]'

/** The document's own HTML may hold the same attributes. It is shown, never obeyed. */
export const isGenuine = (block: Element): boolean => !block.parentElement?.closest('[data-md-html]')

export const blockKind = (block: HTMLElement): string => block.dataset.mdBlock ?? 'html'
export const blockBody = (block: HTMLElement): string => fenceBody(block.dataset.mdBlockRaw ?? '')
export const blockConfig = (block: HTMLElement): EmbedConfig => fenceConfig(block.dataset.mdBlockRaw ?? '')

/** Changes the fence only. Remove the block's `data-md-block-hydrated` mark to draw it again. */
export function writeBlockFence(block: HTMLElement, config: EmbedConfig): void {
  block.dataset.mdBlockRaw = configFence(blockKind(block), config)
  delete block.dataset.mdBlockSourceRaw
}

export function storePrompt(field: HTMLElement): void {
  const block = field.closest<HTMLElement>('[data-md-block]')
  if (block)
    writeBlockFence(block, { ...blockConfig(block), prompt: field.textContent.replaceAll('\u00a0', ' ') })
}

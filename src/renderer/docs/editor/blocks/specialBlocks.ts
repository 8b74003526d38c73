/**
 * The blocks that are more than text, by kind: the word of their fence (`EMBED_BLOCK_LANGS`), or `html` for a block of
 * the document's own HTML. Hydration, clicks and the slash menu all read this table, so a new kind is one entry here.
 * A kind without an entry shows as its plain card, with the buttons that nothing answers switched off.
 */
import type { LucideIcon } from 'lucide-react'
import { csvToMarkdownTable, renderCsvBlockHtml } from '../../../../lib/docs/markdown/csv'
import { drawMarkdown } from '../roundTrip/drawMarkdown'
import type { Surface } from '../surface'
import { blockBody } from './blockConfig'

/** A control carries `data-md-block-<action>`. Where controls are nested, the earlier one here wins. */
export const BLOCK_ACTIONS = [
  'open-app',
  'apply',
  'duplicate',
  'promote',
  'remove',
  'handoff',
  'steer',
  'generate',
] as const

export type BlockAction = (typeof BLOCK_ACTIONS)[number]

/** What changes the document belongs inside `surface.edit`; `writeBlockFence` gives a block a new config. */
export type BlockHandler = (block: HTMLElement, surface: Surface) => void

export interface SpecialBlock {
  /** The HTML shown in place of the card, before sanitising. Nothing keeps the card. */
  render?: (body: string) => string | undefined
  /** Runs once a block is drawn: for a frame, or a run to follow. What it does to the elements is no edit. */
  mount?: BlockHandler
  /** Duplicate and remove are there for every kind. */
  actions?: Partial<Record<BlockAction, BlockHandler>>
  /** Its entry in the slash menu. */
  insert?: { label: string; icon: LucideIcon; markdown: string }
}

export const specialBlocks: Record<string, SpecialBlock> = {
  csv: {
    render: renderCsvBlockHtml,
    actions: {
      promote(block, surface) {
        const table = csvToMarkdownTable(blockBody(block))
        if (table) surface.edit(() => block.replaceWith(drawMarkdown(table)))
      },
    },
  },
}

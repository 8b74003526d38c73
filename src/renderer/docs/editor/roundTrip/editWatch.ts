/**
 * Tells touched blocks from untouched ones. A block whose content changes loses its carried source and is saved from
 * what the page shows; one that is only moved keeps it.
 */
import { isList } from './listMarkdown'
import { dropSource } from './sourceBefore'

export interface ConvertedBlock {
  text: string
  blanks: number | undefined
  /** The block that it was last found able to follow without a blank line. */
  standsUnder?: ConvertedBlock
  /** What has to end it before another block can follow. */
  closing?: string
}

export type BlockCache = WeakMap<Node, ConvertedBlock>

interface LiveEditor {
  cache: BlockCache
  /** Takes the changes that the observer hasn't delivered yet. */
  flush(areEdits?: boolean): void
}

const liveEditors = new WeakMap<Node, LiveEditor>()

export function observeRawBlockEdits(root: Element): () => void {
  const cache: BlockCache = new WeakMap()
  const take = (records: MutationRecord[], areEdits = true) => {
    for (const { target, type, addedNodes, removedNodes } of records) {
      if (target === root) {
        for (const node of addedNodes) cache.delete(node)
        continue
      }
      // An item keeps its words when a list inside it comes or goes.
      const isMove = type === 'childList' && [...addedNodes, ...removedNodes].every(isList)
      if (areEdits && type !== 'attributes' && !isMove) markEdited(target)
      let block = target
      while (block.parentNode && block.parentNode !== root) block = block.parentNode
      cache.delete(block)
    }
  }
  const observer = new MutationObserver(records => take(records))
  const flush = (areEdits?: boolean) => take(observer.takeRecords(), areEdits)
  observer.observe(root, { subtree: true, attributes: true, characterData: true, childList: true })
  liveEditors.set(root, { cache, flush })
  return () => {
    flush()
    observer.disconnect()
    liveEditors.delete(root)
  }
}

/** What is known of the blocks of a watched root, as of this moment. */
export function currentCache(root: Node): BlockCache | undefined {
  const editor = liveEditors.get(root)
  editor?.flush()
  return editor?.cache
}

/** For changes that only show something, such as a chart being drawn: no block counts as edited by them. */
export function withoutEdits(root: Node, show: () => void): void {
  const editor = liveEditors.get(root)
  editor?.flush()
  try {
    show()
  } finally {
    editor?.flush(false)
  }
}

function markEdited(target: Node): void {
  const element = target instanceof Element ? target : target.parentElement
  // Items and lists end the search, so that typing in a nested item leaves the item above it alone.
  const carrier = element?.closest<HTMLElement>('[data-md-raw], li, ul, ol')
  if (carrier) dropSource(carrier)
}

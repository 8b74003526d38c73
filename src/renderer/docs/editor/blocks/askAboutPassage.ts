import { oneLine } from '../../../../lib/base/text/plainText'
import { configFence } from '../../../../lib/docs/markdown/embeds'
import { blockAt, rangeIn } from '../editing/caret'
import { drawMarkdown } from '../roundTrip/drawMarkdown'
import type { Surface } from '../surface'
import { generateAnswer } from './generate'

const LONGEST_REF = 80

/** Puts the answer below the selected words. They are in the text already, so the block shows only what was asked. */
export async function askAboutPassage(surface: Surface): Promise<void> {
  const { root, host } = surface
  const end = rangeIn(root)?.endContainer
  const passage = String(getSelection()).trim()
  if (!passage) return
  const question = (
    await host.askForText({ title: 'Ask about this passage', label: 'Question', action: 'Ask' })
  )?.trim()
  // The document may have been replaced while the question was open.
  const holder = question && end && root.contains(end) && blockAt(root, end)
  if (!holder) return
  const config = {
    ref: oneLine(`${question} “${passage}”`, LONGEST_REF),
    prompt: `${question}\n\n${passage}`,
  }
  const block = drawMarkdown(configFence('ask', config)).firstElementChild as HTMLElement
  surface.edit(() => (holder.closest('[data-md-cols]') ?? holder).after(block))
  await generateAnswer(block, surface)
}

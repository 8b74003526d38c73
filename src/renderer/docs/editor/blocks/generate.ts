/** The blocks that run a model when asked. A result is kept in the document, so opening it again asks for nothing. */
import { trimmedTextOf } from '../../../../lib/base/json/fields'
import {
  askPrompt,
  chartPrompt,
  contextAround,
  extractChartConfig,
  sectionBuilderPrompt,
  sectionOf,
  widgetBuilderPrompt,
  widgetOf,
} from '../../../../lib/docs/blocks/generation'
import type { EmbedConfig } from '../../../../lib/docs/markdown/embeds'
import { renderEmbedBlockHtml } from '../../../apps/screen/renderEmbedBlockHtml'
import { toolErrorText } from '../../../ui/plainErrorText'
import { elementToMarkdown } from '../roundTrip/elementToMarkdown'
import type { Surface } from '../surface'
import { blockConfig } from './blockConfig'
import { isBusy, replaceBlock, rewriteBlock, showBusy, showInBlock } from './blockDisplay'

const UNAVAILABLE = "Blocks can't be generated here."
const NO_ENGINE = 'No engine could write this. Sign in to Nuvro, or install Claude Code, and try again.'

interface Request {
  prompt: string
  context: string
  surface: Surface
}

/** New fields for the block's config, or the markdown that takes the block's place. */
type Generate = (request: Request) => Promise<EmbedConfig | string>

export const generateAnswer = generating(async ({ prompt, context, surface }) => ({
  answer: await ask(surface, askPrompt(prompt, context)),
}))

export const generateSection = generating(async ({ prompt, surface }) =>
  sectionOf(await ask(surface, sectionBuilderPrompt(prompt))),
)

export const generateWidget = generating(async ({ prompt, context, surface }) =>
  widgetOf(await ask(surface, widgetBuilderPrompt(prompt, context))),
)

export const generateChart = generating(async ({ prompt, context, surface }) => {
  const { kind, type, title, unit, caption, data, series } =
    extractChartConfig(await ask(surface, chartPrompt(prompt, context))) ?? {}
  // Every field is named, so that none of the earlier chart is left over.
  const chart = { kind: kind ?? type, type: undefined, title, unit, caption, data, series }
  if (!renderEmbedBlockHtml('chart', JSON.stringify(chart)))
    throw new Error('The answer held no chart. Try other words.')
  return chart
})

export const generatePicture = generating(async ({ prompt, surface }) => {
  const answer = await surface.host.bridge.blockImage(prompt)
  if (!answer.ok || !answer.dataUrl) throw new Error(answer.error ?? UNAVAILABLE)
  return { url: answer.dataUrl }
})

export const documentContextAround = (root: HTMLElement, block: HTMLElement): string =>
  contextAround(elementToMarkdown(root), block.dataset.mdBlockRaw ?? '')

function generating(generate: Generate) {
  return async (block: HTMLElement, surface: Surface) => {
    if (isBusy(block)) return
    const prompt = trimmedTextOf(blockConfig(block).prompt)
    showInBlock(block, surface, 'error', prompt ? '' : 'Say what you want first.')
    if (!prompt) return
    showBusy(block, true)
    try {
      const result = await generate({ prompt, context: documentContextAround(surface.root, block), surface })
      if (!block.isConnected) return
      if (typeof result === 'string') replaceBlock(block, surface, result)
      else rewriteBlock(block, surface, { ...blockConfig(block), ...result })
    } catch (error) {
      showInBlock(block, surface, 'error', toolErrorText(error, NO_ENGINE))
    } finally {
      showBusy(block, false)
    }
  }
}

async function ask({ host }: Surface, prompt: string): Promise<string> {
  const answer = await host.bridge.blockLlm(prompt)
  if (!answer.ok || !answer.text) throw new Error(answer.error ?? UNAVAILABLE)
  return answer.text
}

/** What the generative blocks ask of a model, and how its answers are read. */
import { isRecord, jsonOf } from '../../base/json/json'
import { excerpt } from '../../base/text/plainText'
import type { EmbedConfig } from '../markdown/embeds'
import { isBlank, opensHtml } from '../markdown/lineRules'
import { describeIncompleteHtml } from './widgetHtml'

const BLOCK_MARKER = '[THIS BLOCK]'
const CHART_EXAMPLE =
  '{"type":"bar","title":"Sign-ups","data":[{"label":"May","value":3},{"label":"June","value":5}]}'
const FLEET_EXAMPLE =
  '{"title":"Launch","agents":[{"name":"Scout","status":"working","task":"Reading reviews"}],"jobs":[{"label":"Build","status":"running"}],"cost":{"spent":4.2,"budget":20}}'

const exampleFence = (kind: string, config: string) => `\`\`\`${kind}\\n${config}\\n\`\`\``
const grounding = (context: string) => context && `\nGround it in the surrounding text:\n${context}`

export const sectionBuilderPrompt = (request: string): string =>
  [
    `Build a polished SECTION in Markdown for: "${request}".`,
    'You may use # / ## headings, **bold**, and bullet lists, plus these blocks (\\n stands for a line break):',
    `- A chart: ${exampleFence('chart', CHART_EXAMPLE)}`,
    `- A big metric: ${exampleFence('metric', '{"label":"Users","value":"1,204"}')}`,
    `- Fleet status: ${exampleFence('fleet', FLEET_EXAMPLE)}`,
    '- Side-by-side columns: <div class="md-cols"><div>Left</div><div>Right</div></div> (one line, NO blank line inside the div)',
    'Output ONLY the Markdown for the section — no preamble, no surrounding code fence.',
  ].join('\n')

export const widgetBuilderPrompt = (request: string, context: string): string =>
  [
    `Build a self-contained INTERACTIVE HTML widget for: "${request}".`,
    'Hard requirements:',
    '- One HTML fragment with inline <style> and <script>. NO external URLs, CDNs, imports, fetch, or network.',
    '- It must be interactive: the reader can click, drag, type or play (a diagram, explainer, quiz, simulation, prototype or tiny game).',
    '- A dark, transparent background, light readable text #ebe7df and amber accents #f0b23d.',
    '- Self-contained and robust, no blank lines in the output.',
    '- Output ONLY the HTML fragment, starting with a tag. No markdown, no code fence, no prose.',
    '- If the request is vague or short, invent sensible specifics and build it anyway. Never ask a question. Never explain.',
    grounding(context),
  ].join('\n')

export const chartPrompt = (request: string, context: string): string =>
  [
    `Make the data of a chart for: "${request}".`,
    `Output ONLY one JSON object like ${CHART_EXAMPLE}`,
    '"type" is bar, line, area or donut; "unit" and "caption" are optional. Where the numbers are your own estimates, say so in the caption.',
    grounding(context),
  ].join('\n')

export const askPrompt = (question: string, context: string): string =>
  [`Answer briefly in Markdown, without a preamble: "${question}".`, grounding(context)].join('\n')

/** The part of a document around one of its fences, which a marker stands for. */
export function contextAround(markdown: string, fence: string, limit = 6000): string {
  const text = (fence ? markdown.replaceAll('\r\n', '\n').replace(fence, BLOCK_MARKER) : markdown)
    // A picture would use up the limit.
    .replace(/;base64,[\w+/=]+/g, ';base64,…')
    .trim()
  if (text.length <= limit) return text
  const start = Math.max(0, text.indexOf(BLOCK_MARKER) - Math.floor(limit / 2))
  return excerpt(text, start, start + limit)
}

export function extractChartConfig(answer: string): EmbedConfig | undefined {
  const text = answer.trim()
  const braced = text.startsWith('{') ? text : text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)
  const config = jsonOf(/```(?:json|chart)?(.*?)```/is.exec(text)?.[1] ?? braced)
  return isRecord(config) && (Array.isArray(config.data) || Array.isArray(config.series)) ? config : undefined
}

export const sectionOf = (answer: string): string =>
  /^```(?:markdown|md)\n(.*)\n```$/is.exec(answer.trim())?.[1] ?? answer

/** The answer as one block of HTML, so without blank lines. Throws when it was cut off. */
export function widgetOf(answer: string): string {
  const html = answer
    .trim()
    .replace(/^```\w*\n|\n```$/g, '')
    .split(/\r?\n/)
    .filter(line => !isBlank(line))
    .join('\n')
  const defect = describeIncompleteHtml(html)
  if (defect) throw new Error(`The widget came back incomplete, with ${defect}. Try again.`)
  return opensHtml(html) ? html : `<div>\n${html}\n</div>`
}

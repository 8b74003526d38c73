import { textOf } from '../../base/json/fields'
import type { MarkdownBlock } from './blocks'
import { EMBED_GENERATIVE_LANGS, type EmbedConfig, embedKindOf, parseConfig } from './embeds'
import { isBlank } from './lineRules'
import { ATOMIC, type Attributes, EDITABLE, escapeHtml, tag } from './markup'
import { blockSource, fenced } from './serializeMarkdownBlocks'

const PREVIEW_LENGTH = 80

/** The card that stands for an embed until the page draws the thing itself. */
export function renderEmbedBlock(block: MarkdownBlock): string {
  const kind = embedKindOf(block)
  const config = parseConfig(block.text) ?? {}
  const fence = fenced({ ...block, fenceIndent: '' })
  const source = blockSource(block)
  const parts = EMBED_GENERATIVE_LANGS.has(kind)
    ? promptPart(config) +
      (kind === 'mission' ? missionParts(config) : button('generate', 'Generate') + span('error'))
    : span('config', textOf(config.ref) || textOf(config.prompt) || firstLine(block.text) || 'block')
  return tag(
    'div',
    {
      'data-md-block': kind,
      'data-md-block-raw': fence,
      'data-md-block-source-raw': source !== fence && source,
      ...ATOMIC,
    },
    tag('div', { 'data-md-block-card': true }, span('kind', kind) + parts),
  )
}

/** With a `ref`, the prompt only repeats text of the document. */
const promptPart = ({ ref, prompt }: EmbedConfig) =>
  textOf(ref) ? span('ref', textOf(ref)) : span('prompt', textOf(prompt), EDITABLE)

function missionParts(config: EmbedConfig): string {
  const status = typeof config.status === 'string' ? config.status : 'ready'
  const hasFailed = status === 'error' || status === 'interrupted'
  const taskRef = textOf(config.taskRef).trim()
  return [
    span('status', status),
    button('generate', hasFailed || status === 'done' ? 'Run again' : 'Run'),
    button('handoff', taskRef ? 'Sent' : 'Send to task', { disabled: Boolean(taskRef) }),
    span('handoff-status', taskRef && `Task ${taskRef} created.`),
    hasFailed ? button('steer', 'Steer') : '',
    span('error', textOf(config.error)),
  ].join('')
}

const span = (part: string, text = '', more?: Attributes) =>
  tag('span', { [`data-md-block-${part}`]: true, ...more }, escapeHtml(text))

const button = (part: string, label: string, more?: Attributes) =>
  tag('button', { type: 'button', [`data-md-block-${part}`]: true, ...more }, label)

const firstLine = (body: string) =>
  body
    .split('\n')
    .find(line => !isBlank(line))
    ?.trim()
    .slice(0, PREVIEW_LENGTH)

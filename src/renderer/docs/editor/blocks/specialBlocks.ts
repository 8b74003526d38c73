/**
 * The blocks that are more than text, by kind: the word of their fence (`EMBED_BLOCK_LANGS`), or `html` for a block of
 * the document's own HTML. Hydration, clicks and the slash menu all read this table, so a new kind is one entry here.
 */
import {
  AppWindow,
  Bot,
  ChartColumn,
  Gauge,
  Hash,
  Image,
  LayoutTemplate,
  type LucideIcon,
  MessageCircleQuestion,
  MousePointerClick,
  Target,
  Waypoints,
} from 'lucide-react'
import { trimmedTextOf } from '../../../../lib/base/json/fields'
import { csvToMarkdownTable, renderCsvBlockHtml } from '../../../../lib/docs/markdown/csv'
import { configFence, type EmbedConfig } from '../../../../lib/docs/markdown/embeds'
import { renderEmbedBlockHtml } from '../../../apps/screen/renderEmbedBlockHtml'
import { drawMarkdown } from '../roundTrip/drawMarkdown'
import type { Surface } from '../surface'
import { renderAppCard, showAppName, toggleAppPanel } from './app/appBlock'
import { blockBody, blockConfig, blockKind } from './blockConfig'
import { replaceBlock } from './blockDisplay'
import { generateAnswer, generateChart, generatePicture, generateSection, generateWidget } from './generate'
import { resumeMissionBlock, runMission } from './mission/runMission'
import { sendMissionBlockToTask, showTaskStatus } from './mission/sendToTask'
import { openSteerForm } from './mission/steerForm'
import { mountHtmlWidget } from './widgets/mountWidgets'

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
  /** HTML to show in place of the card; sanitised later. Undefined keeps the card. */
  render?: (body: string) => string | undefined
  /** The markdown that a run has left in the config, shown under the card. */
  result?: (config: EmbedConfig) => string
  /** Runs once a block is drawn: for a frame, or a run to follow. What it does to the elements is no edit. */
  mount?: BlockHandler
  /** Duplicate and remove are there for every kind. */
  actions?: Partial<Record<BlockAction, BlockHandler>>
  /** Its entry in the slash menu. */
  insert?: { label: string; icon: LucideIcon; markdown: string }
}

const entry = (kind: string, label: string, icon: LucideIcon, config: EmbedConfig = { prompt: '' }) => ({
  label,
  icon,
  markdown: configFence(kind, config),
})

const dataBlock = (...about: Parameters<typeof entry>): SpecialBlock => ({
  render: body => renderEmbedBlockHtml(about[0], body),
  insert: entry(...about),
})

const keepResultAsText: BlockHandler = (block, surface) =>
  replaceBlock(block, surface, specialBlocks[blockKind(block)]!.result!(blockConfig(block)))

export const specialBlocks: Record<string, SpecialBlock> = {
  chart: { ...dataBlock('chart', 'Chart', ChartColumn), actions: { generate: generateChart } },
  metric: dataBlock('metric', 'Metric', Hash, { label: 'Metric', value: '0' }),
  gauge: dataBlock('gauge', 'Gauge', Gauge, { label: 'Score', value: 50 }),
  graph: dataBlock('graph', 'Graph', Waypoints, {
    nodes: [{ id: 'A' }, { id: 'B' }],
    edges: [{ from: 'A', to: 'B' }],
  }),
  fleet: dataBlock('fleet', 'Fleet', Bot, { agents: ['Agent'] }),
  image: { ...dataBlock('image', 'Generated picture', Image), actions: { generate: generatePicture } },
  ask: {
    result: ({ answer }) => trimmedTextOf(answer),
    actions: { generate: generateAnswer, apply: keepResultAsText },
    insert: entry('ask', 'Ask', MessageCircleQuestion),
  },
  build: {
    actions: { generate: generateSection },
    insert: entry('build', 'Build a section', LayoutTemplate),
  },
  interactive: {
    actions: { generate: generateWidget },
    insert: entry('interactive', 'Interactive widget', MousePointerClick),
  },
  mission: {
    result: ({ status, output }) => (status === 'done' ? trimmedTextOf(output) : ''),
    mount(block, surface) {
      resumeMissionBlock(block, surface)
      showTaskStatus(block, surface)
    },
    actions: {
      generate: runMission,
      handoff: sendMissionBlockToTask,
      steer: openSteerForm,
      apply: keepResultAsText,
    },
    insert: entry('mission', 'Mission', Target),
  },
  app: {
    render: renderAppCard,
    mount: showAppName,
    actions: { 'open-app': toggleAppPanel },
    insert: entry('app', 'App', AppWindow, {}),
  },
  html: { mount: block => mountHtmlWidget(block, { canRemove: true }) },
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

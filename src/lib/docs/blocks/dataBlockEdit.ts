/** A data block's config as the texts of a form, and back. What the form doesn't show stays as it was. */
import type { ProjectTeamMember } from '../../../types'
import { textForm } from '../../apps/screen/rawValues'
import { finiteNumber, listOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import type { EmbedConfig } from '../markdown/embeds'

export const EDITABLE_KINDS = ['chart', 'metric', 'gauge', 'graph', 'fleet', 'image'] as const

export interface DataBlockEdit {
  lang: (typeof EDITABLE_KINDS)[number]
  cfg: EmbedConfig
  title: string
  caption: string
  unit: string
  chartType: string
  /** A chart's series; its `data` counts as one. */
  seriesGroups: { name: string; rows: ChartRow[] }[]
  /** Also a picture's address, and what a fleet has spent. */
  value: string
  /** Also a fleet's budget. */
  max: string
  agents: FleetRow[]
  jobs: FleetRow[]
}

export type ChartRow = { label: string; value: string }

/** `src` is its index in the config's list; a new row has none. */
export type FleetRow = { name: string; status: string; src?: number }

type NameKeys = readonly [string, ...string[]]

const AGENT_NAME: NameKeys = ['name']
const JOB_NAME: NameKeys = ['label', 'name']

export function readDataBlockEdit(kind: string, cfg: EmbedConfig): DataBlockEdit | undefined {
  const lang = EDITABLE_KINDS.find(each => each === kind)
  if (!lang) return
  const edit: DataBlockEdit = {
    lang,
    cfg,
    title: textForm(cfg.label ?? cfg.title),
    caption: textOf(cfg.caption),
    unit: textOf(cfg.unit),
    chartType: textOf(cfg.kind) || textOf(cfg.type) || 'bar',
    seriesGroups: [],
    value: textForm(cfg.value),
    max: textForm(cfg.max),
    agents: fleetRowsOf(cfg.agents, AGENT_NAME),
    jobs: fleetRowsOf(cfg.jobs, JOB_NAME),
  }
  if (lang === 'image') return { ...edit, title: textForm(cfg.alt), value: textForm(cfg.url) }
  if (lang === 'fleet') {
    const { spent, budget } = isRecord(cfg.cost) ? cfg.cost : { spent: cfg.cost, budget: undefined }
    return { ...edit, title: textOf(cfg.title), value: textForm(spent), max: textForm(budget) }
  }
  if (lang !== 'chart') return edit
  const series = usesSeries(cfg) ? listOf(cfg.series).map(recordOf) : [{ name: '', points: cfg.data }]
  const seriesGroups = series.map(({ name, points }) => {
    const rows = listOf(points)
      .map(recordOf)
      .map(({ label, value }) => ({ label: textForm(label), value: textForm(value) }))
    return { name: textOf(name), rows: rows.length > 0 ? rows : [{ label: '', value: '' }] }
  })
  return { ...edit, title: textOf(cfg.title), seriesGroups }
}

/** The new config. A field that is undefined in it is left out of the fence. */
export function writeDataBlockEdit(edit: DataBlockEdit): EmbedConfig {
  const { lang, cfg, title, value, max } = edit
  const caption = edit.caption.trim() || undefined
  switch (lang) {
    case 'metric':
      return { ...cfg, label: title, title: undefined, value }
    case 'gauge':
      return {
        ...cfg,
        label: title,
        title: undefined,
        value: editNumber(value),
        max: filledNumber(max),
        caption,
      }
    case 'graph':
      return { ...cfg, title, caption }
    case 'image':
      return { ...cfg, url: value.trim(), alt: unlessBlank(title), caption }
    case 'chart':
      return {
        ...cfg,
        title,
        kind: edit.chartType,
        type: undefined,
        unit: edit.unit.trim() || undefined,
        ...chartValues(edit),
        caption,
      }
    case 'fleet':
      return {
        ...cfg,
        title: unlessBlank(title),
        agents: mergeFleetRows(edit.agents, cfg.agents, AGENT_NAME),
        jobs: mergeFleetRows(edit.jobs, cfg.jobs, JOB_NAME),
        cost: fleetCost(edit),
      }
  }
}

const FLEET_STATUS_OF_LOOP = {
  working: 'working',
  waiting: 'waiting',
  blocked: 'blocked',
  needs_you: 'needs you',
  done: 'done',
  ready: 'ready',
}

export function mergeTeamIntoFleet(
  agents: unknown,
  members: Pick<ProjectTeamMember, 'name' | 'slug' | 'loopStatus'>[],
): unknown[] {
  const merged = [...listOf(agents)]
  const nameOf = (agent: unknown) => textOf(isRecord(agent) ? agent.name : agent)
  for (const { loopStatus, ...member } of members) {
    const name = (member.name || member.slug || '').trim()
    if (!name) continue
    const status = (loopStatus && FLEET_STATUS_OF_LOOP[loopStatus.state]) ?? 'idle'
    const task = (['working', 'blocked', 'needs you'].includes(status) && loopStatus?.now.trim()) || undefined
    const found = merged.findIndex(agent => nameOf(agent).trim().toLowerCase() === name.toLowerCase())
    const at = found < 0 ? merged.length : found
    merged[at] = { ...recordOf(merged[at]), name: nameOf(merged[at]) || name, status, task }
  }
  return merged
}

const usesSeries = (cfg: EmbedConfig) => listOf(cfg.series).length > 0

function chartValues({ cfg, seriesGroups }: DataBlockEdit) {
  const series = seriesGroups.map(({ name, rows }, at) => ({
    ...recordOf(listOf(cfg.series)[at]),
    name: name.trim() || undefined,
    points: rows
      .filter(({ label, value }) => label.trim() || value.trim())
      .map(({ label, value }) => ({ label, value: editNumber(value) })),
  }))
  return usesSeries(cfg) || series.length > 1
    ? { series, data: undefined }
    : { series: undefined, data: series[0]?.points }
}

const nameKeyOf = (entry: unknown, keys: NameKeys) =>
  keys.find(key => typeof recordOf(entry)[key] === 'string') ?? keys[0]

const fleetRowsOf = (list: unknown, keys: NameKeys): FleetRow[] =>
  listOf(list).map((entry, src) => ({
    name: textForm(isRecord(entry) ? entry[nameKeyOf(entry, keys)] : entry),
    status: textOf(recordOf(entry).status),
    src,
  }))

function mergeFleetRows(rows: FleetRow[], earlier: unknown, keys: NameKeys): unknown[] | undefined {
  const merged = rows
    .filter(({ name, status }) => name.trim() || status.trim())
    .map(({ name, status, src = -1 }) => {
      const entry = listOf(earlier)[src]
      if (typeof entry === 'string' && !status.trim()) return name
      return { ...recordOf(entry), [nameKeyOf(entry, keys)]: name, status: status.trim() || undefined }
    })
  return merged.length > 0 ? merged : undefined
}

function fleetCost({ cfg: { cost }, value, max }: DataBlockEdit): unknown {
  const [spent, budget] = [filledNumber(value), filledNumber(max)]
  if (spent === undefined && budget === undefined) return
  if (budget === undefined && typeof cost === 'number') return spent
  if (budget === undefined && typeof cost === 'string') return value
  return { ...recordOf(cost), spent, budget }
}

const unlessBlank = (text: string) => (text.trim() ? text : undefined)

/** What isn't a number is kept as typed, so that it can be put right. */
const editNumber = (text: string) => (text.trim() ? (finiteNumber(text) ?? text) : 0)

const filledNumber = (text: string) => (text.trim() ? editNumber(text) : undefined)

/**
 * Checks every screen, from a seed file, a model or a document, before a page draws it. A block that lacks what its
 * kind needs is dropped, an invalid option gets its default, and no input makes it fail.
 */
import type {
  AppAction,
  AppBlock,
  AppChartSeries,
  AppExperience,
  AppFormField,
  AppGraphEdge,
  AppGraphNode,
  AppListItem,
  AppMember,
} from '../../../types'
import { type Fields, listOf, oneOf, recordOf, trimmedTextOf } from '../../base/json/fields'
import { isSafeUrl, sanitizeHtml } from '../../base/text/sanitizeHtml'
import { normTable } from './normTable'
import {
  accentOf,
  firstOfEach,
  isPresent,
  isRecordLike,
  kept,
  numericReading,
  optional,
  optionalTexts,
  textForm,
} from './rawValues'

const CHART_KINDS = ['bar', 'line', 'area', 'donut'] as const
const FORM_OPS = ['add', 'update', 'log'] as const
const FIELD_KINDS = ['text', 'email', 'select', 'textarea'] as const
/** Deeper sections are dropped: endless nesting would overflow the stack, here or in the page. */
const DEEPEST_SECTION = 32

/** Null if its first screen would be empty. */
export function normalizeExperience(raw: unknown): AppExperience | null {
  const screen = recordOf(raw)
  const entry = normBlocks(screen.entry)
  if (entry.length === 0) return null
  const details: AppExperience['details'] = Object.create(null)
  for (const [id, blocks] of Object.entries(isRecordLike(screen.details) ? screen.details : {}))
    if (id !== '__proto__' && Array.isArray(blocks)) details[id] = normBlocks(blocks)
  return { entry, details }
}

export const normBlocks = (list: unknown, depth = 0): AppBlock[] =>
  listOf(list).flatMap(raw => normBlock(raw, depth) ?? [])

export function normBlock(raw: unknown, depth = 0): AppBlock | null {
  if (!isRecordLike(raw)) return null
  const { type } = raw
  const titled = optionalTexts(raw, 'title')
  const text = textForm(raw.text)
  switch (type) {
    case 'stat':
      return { type, label: textForm(raw.label), value: textForm(raw.value), accent: accentOf(raw.accent) }
    case 'note':
      return { type, text, tone: oneOf(['warn', 'success'], raw.tone) ?? 'default' }
    case 'list':
      return { type, ...titled, items: kept(raw.items, listItem) }
    case 'detail':
      return {
        type,
        title: textForm(raw.title),
        ...optionalTexts(raw, 'subtitle', 'note'),
        fields: kept(raw.fields, ({ label, value }) =>
          isPresent(label) ? { label: textForm(label), value: textForm(value) } : null,
        ),
        actions: kept(raw.actions, action),
      }
    case 'section':
      return depth < DEEPEST_SECTION ? { type, ...titled, blocks: normBlocks(raw.blocks, depth + 1) } : null
    case 'actions': {
      const actions = kept(raw.actions, action)
      return actions.length > 0 ? { type, ...titled, actions } : null
    }
    case 'agents': {
      const members = kept(raw.members, member)
      return members.length > 0 ? { type, ...titled, members } : null
    }
    case 'board': {
      const columns = kept(raw.columns, ({ title, accent, items }) =>
        isPresent(title)
          ? { title: textForm(title), accent: accentOf(accent), items: kept(items, listItem) }
          : null,
      )
      return columns.length > 0 ? { type, ...titled, columns } : null
    }
    case 'table':
      return normTable(raw)
    case 'progress':
    case 'gauge': {
      const value = numericReading(raw.value)
      if (value === undefined) return null
      const [label, max, accent] = [textForm(raw.label), positive(raw.max) ?? 100, accentOf(raw.accent)]
      return { type, label, value, max, accent, ...optionalTexts(raw, 'caption') }
    }
    case 'chart': {
      const series = kept(raw.series, chartSeries)
      const kind = oneOf(CHART_KINDS, raw.kind) ?? 'bar'
      return series.length > 0
        ? { type, kind, ...optionalTexts(raw, 'title', 'caption', 'unit'), series }
        : null
    }
    case 'graph': {
      const nodes = firstOfEach(kept(raw.nodes, graphNode), ({ id }) => id)
      const ids = new Set(nodes.map(({ id }) => id))
      const edges = kept(raw.edges, edge => graphEdge(edge, ids))
      return nodes.length > 0 ? { type, ...optionalTexts(raw, 'title', 'caption'), nodes, edges } : null
    }
    case 'form': {
      const op = oneOf(FORM_OPS, textForm(raw.op))
      const fields = kept(raw.fields, formField)
      if (!op || fields.length === 0) return null
      return {
        type,
        ...optionalTexts(raw, 'title', 'note'),
        submitLabel: textForm(raw.submitLabel || 'Save'),
        op,
        fields,
        ...(isPresent(raw.identifier) && { identifier: textForm(raw.identifier) }),
      }
    }
    case 'heading':
      return text ? { type, level: oneOf([1, 2, 3, 4, 5, 6], numericReading(raw.level)) ?? 2, text } : null
    case 'text':
      return text ? { type, text } : null
    case 'image': {
      const src = textForm(raw.src)
      if (!src || !isSafeUrl(src, { allowDataImage: true })) return null
      return { type, src, alt: textForm(raw.alt || ''), ...optionalTexts(raw, 'caption') }
    }
    case 'html': {
      const html = sanitizeHtml(textForm(raw.html))
      return html.trim() ? { type, html, ...titled } : null
    }
    default:
      return {
        type: 'unsupported',
        original: textForm(type === 'unsupported' ? raw.original : type),
        ...titled,
      }
  }
}

function listItem(raw: Fields): AppListItem | null {
  if (!raw.id) return null
  const [id, title] = [textForm(raw.id), textForm(raw.title || raw.id)]
  return { id, title, ...optionalTexts(raw, 'subtitle', 'meta'), accent: accentOf(raw.accent) }
}

function action(raw: Fields): AppAction | null {
  if (!raw.label || !(raw.prompt || raw.connect || raw.email)) return null
  return { label: textForm(raw.label), ...optionalTexts(raw, 'prompt', 'about', 'connect', 'email') }
}

function member({ id, name, role, accent, prompt }: Fields): AppMember | null {
  if (!id || !name || !prompt) return null
  return {
    id: textForm(id),
    name: textForm(name),
    role: textForm(role || ''),
    accent: accentOf(accent),
    prompt: textForm(prompt),
  }
}

function formField(raw: Fields): AppFormField | null {
  if (!raw.name || !isPresent(raw.label)) return null
  const kind = oneOf(FIELD_KINDS, raw.kind) ?? 'text'
  return {
    name: textForm(raw.name),
    label: textForm(raw.label),
    kind,
    ...(kind === 'select' &&
      Array.isArray(raw.options) && { options: raw.options.map(each => textForm(each)) }),
    ...optionalTexts(raw, 'placeholder'),
    ...(isPresent(raw.value) && { value: textForm(raw.value) }),
    required: Boolean(raw.required),
  }
}

function chartSeries(raw: Fields): AppChartSeries | null {
  const points = kept(raw.points, point => {
    const value = numericReading(point.value)
    return value === undefined ? null : { label: textForm(point.label), value }
  })
  return points.length > 0 ? { ...optionalTexts(raw, 'name'), color: accentOf(raw.color), points } : null
}

function graphNode(raw: Fields): AppGraphNode | null {
  if (!raw.id) return null
  return {
    id: textForm(raw.id),
    ...optionalTexts(raw, 'label'),
    color: hexColor(raw.color),
    ...optional('size', positiveWithin(raw.size, 5, 30)),
  }
}

function graphEdge(raw: Fields, nodeIds: Set<string>): AppGraphEdge | null {
  const [from, to] = [textForm(raw.from), textForm(raw.to)]
  if (!raw.from || !raw.to || from === to || !nodeIds.has(from) || !nodeIds.has(to)) return null
  return {
    from,
    to,
    ...optional('weight', positiveWithin(raw.weight, 0.25, 8)),
    dashes: Boolean(raw.dashes),
    color: hexColor(raw.color),
  }
}

const hexColor = (value: unknown) => /^#(?:[\da-f]{3}){1,2}$/i.exec(trimmedTextOf(value))?.[0] ?? null

function positive(value: unknown): number | undefined {
  const number = numericReading(value) ?? 0
  return number > 0 ? number : undefined
}

function positiveWithin(value: unknown, least: number, most: number): number | undefined {
  const number = positive(value)
  return number && Math.min(most, Math.max(least, number))
}

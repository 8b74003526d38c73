/**
 * A screen as data: a tree of typed blocks that one renderer draws. This is the form that `normalizeExperience` gives;
 * an optional field is absent rather than empty, and every number is finite.
 */
export interface AppExperience {
  /** The first screen; never empty. */
  entry: AppBlock[]
  /** What opens from the list item, card or row of that id. */
  details: Record<string, AppBlock[]>
}

export type AppBlock =
  | { type: 'stat'; label: string; value: string; accent: Color }
  | { type: 'note'; text: string; tone: 'default' | 'warn' | 'success' }
  | { type: 'list'; title?: string; items: AppListItem[] }
  | {
      type: 'detail'
      title: string
      subtitle?: string
      fields: AppField[]
      note?: string
      actions: AppAction[]
    }
  | { type: 'section'; title?: string; blocks: AppBlock[] }
  | { type: 'actions'; title?: string; actions: AppAction[] }
  | { type: 'agents'; title?: string; members: AppMember[] }
  | { type: 'board'; title?: string; columns: AppColumn[] }
  | ({ type: 'table' } & AppTable)
  | ({ type: 'progress' } & AppMeasure)
  | ({ type: 'gauge' } & AppMeasure)
  | ({ type: 'chart' } & AppChart)
  | ({ type: 'graph' } & AppGraph)
  | ({ type: 'form' } & AppForm)
  | { type: 'heading'; level: number; text: string }
  | { type: 'text'; text: string }
  | { type: 'image'; src: string; alt: string; caption?: string }
  | { type: 'html'; html: string; title?: string }
  | { type: 'unsupported'; original: string; title?: string }

export type AppBlockOf<Type extends AppBlock['type']> = Extract<AppBlock, { type: Type }>

/** As CSS writes it; null leaves it to the theme. */
type Color = string | null

export interface AppListItem {
  id: string
  title: string
  subtitle?: string
  /** A short badge. */
  meta?: string
  accent: Color
}

export interface AppField {
  label: string
  value: string
}

/** A button. It has at least one of the three effects. */
export interface AppAction {
  label: string
  prompt?: string
  /** What the prompt means, perhaps in others' words. The engine reads it first; it is none of the person's words. */
  about?: string
  /** An integration's id. */
  connect?: string
  /** An address, perhaps with `?subject=`. */
  email?: string
}

export interface AppMember {
  id: string
  name: string
  role: string
  accent: Color
  prompt: string
}

export interface AppColumn {
  title: string
  accent: Color
  items: AppListItem[]
}

export interface AppMeasure {
  label: string
  /** May lie outside 0 to `max`. */
  value: number
  max: number
  accent: Color
  caption?: string
}

/** Writes to the local CRM. */
export interface AppForm {
  title?: string
  submitLabel: string
  op: 'add' | 'update' | 'log'
  fields: AppFormField[]
  /** The contact's email or name. */
  identifier?: string
  note?: string
}

export interface AppFormField {
  name: string
  label: string
  kind: 'text' | 'email' | 'select' | 'textarea'
  options?: string[]
  placeholder?: string
  value?: string
  required: boolean
}

export interface AppTable {
  title?: string
  columns: AppTableColumn[]
  rows: AppTableRow[]
  statuses: AppTableStatus[]
  views: AppTableView[]
  sort?: AppTableSort
  mode: 'table' | 'board'
  /** Offers a box that makes a saved list from plain words. */
  ask?: { placeholder?: string }
  note?: string
}

export interface AppTableColumn {
  key: string
  label: string
  kind: 'text' | 'status' | 'number' | 'date' | 'tags'
  /** Hidden unless the chosen saved list names it. */
  optional?: true
}

export interface AppTableRow {
  id: string
  status?: string
  /** One for each column. */
  cells: Record<string, string>
  /** What a column sorts by in place of its text. */
  num?: Record<string, number | null>
  sub?: string
  note?: string
  /** What the filter box searches, in lower case. */
  search?: string
  accent?: string
}

export interface AppTableStatus {
  id: string
  label: string
  rank?: number
  accent?: string
}

/** A saved list. */
export interface AppTableView {
  slug: string
  name: string
  rowIds: string[]
  sort?: AppTableSort
  columns: string[]
  showNotes: boolean
  source?: string
}

export interface AppTableSort {
  by: string
  dir: 'asc' | 'desc'
}

export interface AppChart {
  kind: 'bar' | 'line' | 'area' | 'donut'
  title?: string
  caption?: string
  unit?: string
  series: AppChartSeries[]
}

export interface AppChartSeries {
  name?: string
  color: Color
  points: AppChartPoint[]
}

export interface AppChartPoint {
  label: string
  value: number
}

export interface AppGraph {
  title?: string
  caption?: string
  nodes: AppGraphNode[]
  edges: AppGraphEdge[]
}

export interface AppGraphNode {
  id: string
  label?: string
  color: Color
  size?: number
}

export interface AppGraphEdge {
  from: string
  to: string
  weight?: number
  dashes: boolean
  color: Color
}

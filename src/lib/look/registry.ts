/** The possible fields of a look, and their defaults. Agents read `registry` before they change a look. */

export const themes = ['coffee', 'paper'] as const
/** Coffee is dark, paper is light. */
export type Theme = (typeof themes)[number]

export const colorNames = [
  'background',
  'surface',
  'surface-control',
  'line',
  'ink',
  'ink-2',
  'accent',
  'success',
  'danger',
  'gold',
] as const
export type ColorName = (typeof colorNames)[number]

/** Always computed from the others, never set. */
export const derivedNames = [
  'page-surface',
  'surface-subtle',
  'surface-inset',
  'surface-hover',
  'surface-hover-strong',
  'line-strong',
  'ink-3',
] as const

export type Palette = Record<ColorName | (typeof derivedNames)[number], string>

export const palettes: Record<Theme, Palette> = {
  coffee: {
    background: '#141110',
    surface: '#1e1915',
    'surface-control': '#29221d',
    line: '#3d332d',
    ink: '#eae3d9',
    'ink-2': '#a39b92',
    accent: '#f59e0b',
    success: '#52b277',
    danger: '#d56d61',
    gold: '#f0c56b',
    'page-surface': '#181411',
    'surface-subtle': '#1b1714',
    'surface-inset': '#241e1a',
    'surface-hover': '#302720',
    'surface-hover-strong': '#382e27',
    'line-strong': '#594a40',
    'ink-3': '#9a9187',
  },
  paper: {
    background: '#faf4e6',
    surface: '#fff9ec',
    'surface-control': '#eadcc5',
    line: '#d8c6a9',
    ink: '#2a2218',
    'ink-2': '#5c5042',
    accent: '#d95f17',
    success: '#1a6b43',
    danger: '#a9473f',
    gold: '#c9a227',
    'page-surface': '#f8f0df',
    'surface-subtle': '#f4ead7',
    'surface-inset': '#f1e5cf',
    'surface-hover': '#efe1cb',
    'surface-hover-strong': '#e5d4ba',
    'line-strong': '#b7a184',
    'ink-3': '#5f5345',
  },
}

export const engineFamilies = [
  'claude',
  'codex',
  'cursor',
  'devin',
  'antigravity',
  'gemini',
  'grok',
  'nuvro',
  'qwen-code',
  'cline',
  'auggie',
  'olni',
  'muse',
  'openai',
  'opencode',
] as const
export type EngineFamily = (typeof engineFamilies)[number]

const widths = { options: ['narrow', 'default', 'wide'], default: 'default' }

export const registry = {
  colors: colorNames,
  fonts: {
    system: '-apple-system, "SF Pro Text", system-ui, sans-serif',
    serif: 'ui-serif, "New York", "Iowan Old Style", Charter, Georgia, serif',
    rounded: 'ui-rounded, "SF Pro Rounded", "Arial Rounded MT Bold", -apple-system, sans-serif',
    mono: 'ui-monospace, "SF Mono", Menlo, monospace',
  },
  /** Factors for all radii. */
  corners: { sharp: 0.25, soft: 1, round: 1.75 },
  parts: {
    'workspace-nav': { side: { options: ['left', 'right'], default: 'left' } },
    'agent-chat': {
      width: widths,
      density: { options: ['compact', 'default', 'roomy'], default: 'default' },
    },
    'prompt-composer': { width: widths },
  } as Record<string, Record<string, { options: string[]; default: string }>>,
  engineFamilies,
  maxBytes: 32_768,
}

export type Font = keyof typeof registry.fonts
export type Corner = keyof typeof registry.corners

/** The application's look, or its variant for chats on one engine family. */
export type Look = {
  name?: string
  base?: Theme
  colors?: Partial<Record<ColorName, string>>
  font?: Font
  corner?: Corner
  parts?: Record<string, Record<string, string>>
}

/** The saved look. If empty, the default one applies. */
export type InterfaceSpec = Look & { version?: 1; engines?: Partial<Record<EngineFamily, Look>> }

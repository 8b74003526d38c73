import { describe, expect, test } from 'vitest'
import { engineFamily, interfaceToCss, mergeInterface, normalizeInterface, resolveInterface } from '.'

const tooDark = 'Contrast 1.12:1; accent on background needs 3:1'

describe('what claims to be a look', () => {
  test.each<[string, unknown, unknown, Record<string, string>]>([
    ['nothing at all', {}, {}, {}],
    ['a list', [], {}, { '': 'Expected an object' }],
    ['more than a look can hold', { name: 'x'.repeat(33_000) }, {}, { '': 'Interface exceeds 32 KB' }],
    [
      'colours in both spellings, and one that isn’t there',
      { base: 'paper', colors: { ink: '#123', line: '#ABCDEF', Accent: '#fff', gold: 'red' } },
      { version: 1, base: 'paper', colors: { ink: '#112233', line: '#abcdef' } },
      { 'colors.Accent': 'Unknown color', 'colors.gold': 'Expected #rgb or #rrggbb' },
    ],
    [
      'fields that are wrong in every way',
      {
        version: 2,
        name: '<b>',
        font: 'toString',
        corner: 'soft',
        parts: { 'agent-chat': { width: 'huge', colour: 1 }, constructor: {} },
        engines: { codex: { version: 1 }, other: {} },
        css: '',
      },
      { version: 1, corner: 'soft' },
      {
        version: 'Expected version 1',
        name: 'Expected plain text up to 40 characters',
        font: 'Expected system|serif|rounded|mono',
        'parts.agent-chat.width': 'Expected narrow|default|wide',
        'parts.agent-chat.colour': 'Unknown option',
        'parts.constructor': 'Unknown part',
        'engines.codex.version': 'Unknown key',
        'engines.other': 'Unknown engine family',
        css: 'Unknown key',
      },
    ],
    [
      'an accent that can’t be seen',
      { base: 'coffee', colors: { accent: '#000000' } },
      { version: 1, base: 'coffee' },
      { 'colors.accent': tooDark },
    ],
    [
      'dark text alone, which means a light window',
      { colors: { ink: '#333' } },
      { version: 1, base: 'paper', colors: { ink: '#333333' } },
      {},
    ],
    [
      'text and ground that hide each other: the text is to blame',
      { colors: { background: '#ffffff', ink: '#eeeeee' } },
      { version: 1, colors: { background: '#ffffff' } },
      { 'colors.ink': 'Contrast 1.16:1; ink on background needs 4.5:1' },
    ],
    [
      'an engine’s theme against the background of all',
      { colors: { background: '#ffffff' }, engines: { codex: { base: 'coffee' } } },
      { version: 1, colors: { background: '#ffffff' } },
      { 'engines.codex.base': 'Inherited background already decides the theme' },
    ],
    [
      'an engine’s theme under which the colours of all can’t be read',
      { base: 'coffee', colors: { accent: '#ffee99' }, engines: { codex: { base: 'paper', font: 'mono' } } },
      { version: 1, base: 'coffee', colors: { accent: '#ffee99' }, engines: { codex: { font: 'mono' } } },
      {
        'engines.codex.base':
          'Contrast 1.07:1; accent on background needs 3:1; inherited readable colors belong to the other theme',
      },
    ],
  ])('%s', (_, input, spec, reasons) => {
    const normalized = normalizeInterface(input)
    expect(normalized.spec).toEqual(spec)
    expect(Object.fromEntries(normalized.rejected.map(({ path, reason }) => [path, reason]))).toEqual(reasons)
  })
})

describe('a change', () => {
  const current = {
    version: 1,
    base: 'coffee',
    colors: { accent: '#ff8800', ink: '#ffffff' },
    engines: { codex: { base: 'coffee', font: 'mono' } },
  } as const

  test.each<[string, unknown, { engine?: string }, unknown, string[]]>([
    ['takes one colour away', { colors: { accent: null } }, {}, { colors: { ink: '#ffffff' } }, []],
    ['takes all colours away', { colors: null }, {}, { colors: undefined }, []],
    [
      'takes an engine’s theme away',
      { base: null },
      { engine: 'codex' },
      { engines: { codex: { font: 'mono' } } },
      [],
    ],
    [
      'keeps what it can’t replace, and takes the rest',
      { name: 'Night', colors: { ink: '#222222' } },
      {},
      { name: 'Night' },
      ['colors.ink'],
    ],
    ['isn’t one', 'dark', {}, {}, ['']],
    ['is for nobody', { font: 'mono' }, { engine: 'abacus' }, {}, ['engine']],
    ['is too large', { name: 'x'.repeat(33_000), font: 'mono' }, {}, {}, ['']],
  ])('%s', (_, patch, options, changes, rejectedPaths) => {
    const { spec, rejected } = mergeInterface(current, patch, options)
    expect(spec).toEqual({ ...current, ...(changes as object) })
    expect(rejected.map(({ path }) => path)).toEqual(rejectedPaths)
  })
})

describe('on the page', () => {
  test('an accent without a theme is readable in both', () => {
    const { theme, attrs, vars, lightVars } = interfaceToCss({ colors: { accent: '#000000' } })
    expect({ theme, attrs }).toEqual({ theme: null, attrs: { 'data-if-colors': 'accent' } })
    expect([vars['--accent'], lightVars?.['--accent']]).toEqual(['#616161', '#000000'])
    expect(vars['--background']).toBeUndefined()
  })

  test('a background decides the theme and moves everything that lies on it', () => {
    const { theme, attrs, vars, lightVars } = interfaceToCss({
      base: 'paper',
      colors: { background: '#001020' },
      corner: 'sharp',
      parts: { 'agent-chat': { density: 'compact' } },
    })
    expect({ theme, lightVars }).toEqual({ theme: 'coffee', lightVars: undefined })
    expect(attrs).toEqual({ 'data-if-colors': 'surface', 'data-if-agent-chat-density': 'compact' })
    expect(vars).toMatchObject({
      '--background': '#001020',
      '--surface': '#0b1825',
      '--overlay': 'rgba(0, 16, 32, 0.78)',
      '--tw-ink-900': '0 16 32',
      '--if-corner': '0.25',
      '--radius-control': '1.5px',
    })
  })

  test('an engine’s look lies over that of all', () => {
    const spec = normalizeInterface({
      font: 'serif',
      parts: { 'agent-chat': { width: 'wide' } },
      engines: { codex: { font: 'mono', parts: { 'agent-chat': { density: 'roomy' } } } },
    }).spec
    expect(resolveInterface(spec, 'codex')).toEqual({
      font: 'mono',
      parts: { 'agent-chat': { width: 'wide', density: 'roomy' } },
    })
    expect(resolveInterface(spec, 'grok')).toEqual({
      font: 'serif',
      parts: { 'agent-chat': { width: 'wide' } },
    })
  })
})

test.each([
  ['home', 'olni'],
  ['nuvro2-max', 'nuvro'],
  ['claude-code', 'claude'],
  ['codex-acp', 'codex'],
  ['acp-registry%3Agemini', 'gemini'],
  ['acp-registry:registry:qwen-code', 'qwen-code'],
  ['constructor', ''],
  ['%E0%A4%A', ''],
])('a chat on %s looks like one of "%s"', (engine, family) => {
  expect(engineFamily(engine)).toBe(family)
})

import { expect, test } from 'vitest'
import { markdownToExperience } from './markdownToExperience'
import { normalizeExperience, normBlock } from './normalizeExperience'
import { readBlocks } from './readBlocks'

const KEPT: [string, object, object][] = [
  [
    'an unknown kind',
    { type: 'video', title: 'Tour' },
    { type: 'unsupported', original: 'video', title: 'Tour' },
  ],
  [
    'numbers as texts',
    { type: 'progress', value: '42', max: -5 },
    { type: 'progress', label: '', value: 42, max: 100, accent: null },
  ],
  [
    'a level that is none',
    { type: 'heading', level: 2.5, text: ' ' },
    { type: 'heading', level: 2, text: ' ' },
  ],
  [
    'a graph with a twin, a loop and a stray edge',
    {
      type: 'graph',
      nodes: [{ id: 'a', size: 100, color: ' #ABC ' }, { id: 'a' }, { id: 'b', size: 0, color: 'red' }],
      edges: [
        { from: 'a', to: 'a' },
        { from: 'a', to: 'c' },
        { from: 'a', to: 'b', weight: 20 },
      ],
    },
    {
      type: 'graph',
      nodes: [
        { id: 'a', size: 30, color: '#ABC' },
        { id: 'b', color: null },
      ],
      edges: [{ from: 'a', to: 'b', weight: 8, dashes: false, color: null }],
    },
  ],
  [
    'a table with twins and strangers',
    {
      type: 'table',
      columns: [{ key: 'name' }, { key: 'name' }, { key: 'constructor', label: '', kind: 'money' }],
      rows: [{ id: 0, num: { name: '1,200', other: 1 }, search: 'ANN' }, { id: '0' }],
      views: [{ slug: 'v', name: 'V', rowIds: [0, 9], columns: ['name', 'gone'] }],
    },
    {
      type: 'table',
      columns: [
        { key: 'name', label: 'name', kind: 'text' },
        { key: 'constructor', label: '', kind: 'text' },
      ],
      rows: [{ id: '0', cells: { name: '', constructor: '' }, num: { name: null }, search: 'ann' }],
      statuses: [],
      views: [{ slug: 'v', name: 'V', rowIds: ['0'], columns: ['name'], showNotes: false }],
      mode: 'table',
    },
  ],
]

test.each(KEPT)('%s is put right, once and for all', (_, raw, block) => {
  expect(normBlock(raw)).toEqual(block)
  expect(normBlock(normBlock(raw))).toEqual(block)
})

test('a screen whose blocks all lack something is no screen', () => {
  const entry = [
    { type: 'actions', actions: [{ label: 'Nothing' }] },
    { type: 'chart', series: [{ points: [{ value: 'many' }] }] },
    { type: 'form', op: 'delete', fields: [{ name: 'a', label: 'A' }] },
    { type: 'image', src: 'java&#9;script:alert(1)' },
    { type: 'html', html: '<script>alert(1)</script>' },
    { type: 'gauge' },
  ]
  expect(normalizeExperience({ entry, details: { a: [{ type: 'note' }] } })).toBeNull()
})

test('hostile input neither overflows the stack nor reaches a prototype', () => {
  const nested = (open: string, close: string) => open.repeat(20_000) + close.repeat(20_000)
  const screen = normalizeExperience(
    JSON.parse(`{"entry":[${nested('{"type":"section","blocks":[', ']}')},{"type":"note","text":${nested('[', ']')}}],
      "details":{"__proto__":[{"type":"note"}],"constructor":[7]}}`),
  )!
  expect(screen.entry.map(({ type }) => type)).toEqual(['section', 'note'])
  expect(Object.entries(screen.details)).toEqual([['constructor', []]])
  expect(screen.details.toString).toBeUndefined()
})

test('a document becomes its prose and its live data', () => {
  const markdown =
    '# Plan\n\nSee [this](https://a.example).\n\n- one\n  - two\n\n---\n\n```Chart\n{"data":[{"label":"a","value":1}]}\n```\n\n```gauge\nbroken\n```\n\n> Said'
  expect(markdownToExperience(markdown)?.entry).toMatchObject([
    { type: 'heading', level: 1, text: 'Plan' },
    { type: 'text', text: 'See this.' },
    { type: 'list', items: [{ id: 'li-1', title: 'one two' }] },
    { type: 'chart', kind: 'bar', series: [{ points: [{ label: 'a', value: 1 }] }] },
    { type: 'html', html: '<blockquote>Said</blockquote>' },
  ])
  expect(markdownToExperience('\n---\n')).toBeNull()
  const long = Array.from({ length: 90 }, (_, index) => `${index} ${'x'.repeat(2000)}`)
  expect(markdownToExperience(long.join('\n\n'))?.entry).toHaveLength(long.length)
})

test.each([
  [
    '<section>Some <b>bold</b> words<img src="a.png?x=1&amp;y=2"><p>Open',
    'html',
    [{ text: 'Some bold words' }, { src: 'a.png?x=1&y=2' }, { text: 'Open' }],
  ],
  [`${'<div>'.repeat(24)}<p>Deep</p>`, 'html', [{ type: 'text' }]],
  [`${'<div>'.repeat(25)}<p>Deep</p>`, 'html', [{ html: '<p>Deep</p>' }]],
  ['{"blocks":[{"type":"note"}]}', 'json', [{ type: 'note' }]],
  ['[not JSON', 'text', [{ text: '[not JSON' }]],
])('reads %s', (input, format, blocks) => {
  expect(readBlocks(input)).toMatchObject({ format, blocks })
})

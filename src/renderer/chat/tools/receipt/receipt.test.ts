import { expect, test } from 'vitest'
import { diffPreviewFromEntry } from './diffPreview'
import { receiptToolRows } from './receiptToolRows'

test('a receipt lists the calls that say what they did', () => {
  const events = [
    { tool: 'Read', args: { file_path: 'a.md' }, result: { status: 'done' } },
    { tool: 'tool', command: 'ls' },
    {},
    'noise',
    { type: 'thinking', label: 'hm' },
  ]
  expect(receiptToolRows(events)).toEqual([
    { id: 'receipt-tool-1', label: 'Read a.md', done: true },
    { id: 'receipt-tool-2', label: 'ls', done: false },
  ])
  expect(receiptToolRows(undefined)).toEqual([])
})

const hunk = (name: string) =>
  ['@@ -1 +1 @@', ...Array.from({ length: 9 }, (_, at) => `+${name}${at}`)].join('\n')

test.each<[string, unknown, unknown]>([
  ['text', '--- a\n+++ b\n-old\r\n+new\n', { lines: ['-old', '+new'] }],
  ['text without a line', ' \n', null],
  ['a file without lines', { path: 'src/a.ts' }, { file: 'src/a.ts', lines: [] }],
  ['nothing to show', { other: 1 }, null],
  ['nothing at all', undefined, null],
])('the preview of %s', (_, entry, preview) => {
  expect(diffPreviewFromEntry(entry)).toEqual(preview)
})

test('of many hunks the first lines are shown', () => {
  const preview = diffPreviewFromEntry({ hunks: [hunk('a'), { patch: hunk('b') }, { header: hunk('c') }] })
  expect(preview?.lines).toEqual(
    ['a', 'b'].flatMap(name => [0, 1, 2, 3, 4].map(at => `+${name}${at}`)).concat('+c0', '+c1'),
  )
})

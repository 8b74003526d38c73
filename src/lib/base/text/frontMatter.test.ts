import { expect, test } from 'vitest'
import { readFrontMatter } from './frontMatter'

test('top-level lines are read as texts, also where they are no valid YAML', () => {
  const lines = [
    'name: "Ada \\"A\\""',
    "role: 'lead'",
    'path: "C:\\x"',
    'use: when: asked',
    'notes: |-',
    '  can-read: true',
  ]
  const { fields, body } = readFrontMatter(['---', ...lines, '---', '# Ada', '---', ''].join('\r\n'))
  expect(fields).toEqual({ name: 'Ada "A"', role: 'lead', path: 'C:\\x', use: 'when: asked' })
  expect(body).toBe('# Ada\r\n---\r\n')
})

test.each(['\n---\nname: Ada\n---\n', '---\nname: Ada\n----\n'])('%j has no front matter', text => {
  expect(readFrontMatter(text)).toEqual({ fields: {}, block: null, body: text })
})

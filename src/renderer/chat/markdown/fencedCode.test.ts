import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import ReactMarkdown from 'react-markdown'
import { expect, test } from 'vitest'
import { fencedCode } from './fencedCode'
import { codePieces } from './highlight/codePieces'

const fence = '```'

test.each([
  ['finished', `${fence}ts\nlet a\n\n  let b\n${fence}\n\n`],
  ['still coming', `${fence}c++\nint a;\n\nint`],
  ['without a language', `${fence}\na\n${fence}`],
  ['in a longer fence', `${fence}${fence}md\n${fence}\na\n${fence}\n${fence}${fence}`],
  ['between tildes', `~~~sh\nls\n~~~\n`],
  ['that ends with empty lines', `${fence}\na\n\n\n${fence}`],
])('code %s is read as markdown has it', (_, block) => {
  const { code, language } = fencedCode(block)!
  const className = language && `language-${language}`
  const element = createElement('code', className ? { className } : null, `${code}\n`)
  expect(renderToStaticMarkup(createElement('pre', null, element))).toBe(
    renderToStaticMarkup(createElement(ReactMarkdown, null, block)),
  )
})

test('what is more than code is left to markdown', () => {
  for (const block of [`${fence}a${fence} b`, `${fence}ts title="a"\nb`, `  ${fence}\na`, 'a'])
    expect(fencedCode(block)).toBeNull()
})

test('long code comes in pieces, of which only the last one changes while it grows', () => {
  const code = Array.from({ length: 120 }, (_, line) => `line ${line}\n`).join('')
  const coloured = [{ text: code.slice(0, 500), kind: 'comment' }]
  const [before, after] = [codePieces(code, coloured), codePieces(`${code}more`, coloured)]
  expect(before.flatMap(piece => piece.map(({ text }) => text)).join('')).toBe(code)
  expect(after.slice(0, -1)).toEqual(before.slice(0, -1))
  expect(before).toHaveLength(3)
})

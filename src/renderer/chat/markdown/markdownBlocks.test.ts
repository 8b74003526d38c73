import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import ReactMarkdown from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { expect, test } from 'vitest'
import { markdownBlocks } from './markdownBlocks'

const html = (text: string) =>
  renderToStaticMarkup(createElement(ReactMarkdown, { remarkPlugins: [remarkGfm] }, text)).replace(
    /\n+/g,
    '\n',
  )

const fence = '```'

test.each<[string, string, number]>([
  ['paragraphs', 'One\ntwo\n\nThree\n\n\nFour', 3],
  ['a loose list', '1. a\n\n   more\n2. b\n\n3. c\n\nAfter', 2],
  ['a quote that goes on lazily', '> one\ntwo\n\n> three', 2],
  ['code right below a paragraph', `See:\n${fence}ts\nlet a\n\n\nlet b\n${fence}\nThen\n\nend`, 4],
  ['code in a list', `- a\n\n  ${fence}\n  x\n\ny\n  ${fence}\n- b`, 1],
  ['a fence in a longer fence', `${fence}\`\`md\n${fence}\na\n\n${fence}\n\n${fence}\`\`\n\nb`, 2],
  ['code that is still coming', `a\n\n${fence}py\nb\n\nc`, 2],
  ['words in backticks at the start', `${fence}a${fence} b\n\nc`, 2],
  ['a table', '| a | b |\n|---|--:|\n| 1 | 2 |\n\nafter', 2],
  ['indented code', 'a\n\n    b\n\n    c\n\nd', 2],
  ['a definition', 'See [a].\n\n[a]: https://nuvro.example', 1],
  ['a heading below a list', '- a\n- b\n\n# c\n\n- d', 3],
])('%s, cut and whole, read the same', (_, text, count) => {
  const blocks = markdownBlocks(text)
  expect(blocks.join('')).toBe(text)
  expect(blocks).toHaveLength(count)
  expect(blocks.map(html).join('\n')).toBe(html(text))
})

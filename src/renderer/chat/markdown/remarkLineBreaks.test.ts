import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import ReactMarkdown from 'react-markdown'
import { expect, test } from 'vitest'
import { remarkLineBreaks } from './remarkLineBreaks'

test.each([
  ['Owner: Basil\n**Risk:** low', '<p>Owner: Basil<br/><strong>Risk:</strong> low</p>'],
  ['one  \ntwo<br>three<br>\nfour', '<p>one<br/>two<br/>three<br/>four</p>'],
  ['- one\n  two\n- three', '<ul><li>one<br/>two</li><li>three</li></ul>'],
  ['```\none\ntwo\n```', '<pre><code>onetwo</code></pre>'],
])('%j keeps its lines, each once', (text, html) => {
  const drawn = renderToStaticMarkup(
    createElement(ReactMarkdown, { remarkPlugins: [remarkLineBreaks] }, text),
  )
  expect(drawn.replaceAll('\n', '')).toBe(html)
})

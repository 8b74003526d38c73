import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import Markdown from './Markdown'

test.each([
  ['Put <summary> into a Vec<String>.', 'Put &lt;summary&gt; into a Vec&lt;String&gt;.'],
  ['**if a<b and c>d**<br>then', '<strong>if a&lt;b and c&gt;d</strong><br/>then'],
  ['<b>Row</b> <i> of <n>', 'Row &lt;i&gt; of &lt;n&gt;'],
  ['<kbd>Ctrl</kbd>, CO<sub>2</sub>, 2<sup>n</sup>, 1<sup>st</sup>', 'Ctrl, CO2, 2^n, 1st'],
  ['<details open>\n<summary><b>Log</b></summary>\nAll is well.\n</details>', 'Log<br/>All is well.'],
  ['<details><summary>Log</summary>\n<br>\nAll is well.</details>', 'Log<br/>All is well.'],
  ['<!-- For the next writer. -->\n\nOne<!-- two --> three', 'One three'],
])('no words of a reply are lost that look like markup: %j', (text, html) => {
  const drawn = renderToStaticMarkup(createElement(Markdown, { text }))
  expect(drawn.replaceAll('\n', '')).toBe(`<div class="chat-markdown"><p>${html}</p></div>`)
})

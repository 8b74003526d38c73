import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import Markdown from './Markdown'

test.each([
  ['Put <your-key> into a Vec<String>.', 'Put &lt;your-key&gt; into a Vec&lt;String&gt;.'],
  ['**if a<b and c>d**<br>then', '<strong>if a&lt;b and c&gt;d</strong><br/>then'],
  ['<details>\nThe log\n</details>', '&lt;details&gt;<br/>The log<br/>&lt;/details&gt;'],
  ['<!-- For the next writer. -->\n\nOne<!-- two --> three', 'One three'],
])('no words of a reply are lost that look like markup: %j', (text, html) => {
  const drawn = renderToStaticMarkup(createElement(Markdown, { text }))
  expect(drawn.replaceAll('\n', '')).toBe(`<div class="chat-markdown"><p>${html}</p></div>`)
})

import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import ReactMarkdown from 'react-markdown'
import { expect, test } from 'vitest'
import { remarkFileLinks } from './remarkFileLinks'

test.each([
  [
    'See [the plan](/My Files/a (1)/plan.md), then [b](/b c.txt).',
    'See <a href="/My%20Files/a%20(1)/plan.md">the plan</a>, then <a href="/b%20c.txt">b</a>.',
  ],
  ['![beds](/My Files/beds.png)', '<img src="/My%20Files/beds.png" alt="beds"/>'],
  ['[a](/b c) and [d](/e.md)', '[a](/b c) and <a href="/e.md">d</a>'],
  ['`[a](/b c.md)`', '<code>[a](/b c.md)</code>'],
])('%j', (text, html) => {
  const drawn = renderToStaticMarkup(createElement(ReactMarkdown, { remarkPlugins: [remarkFileLinks] }, text))
  // React also has a picture fetched ahead.
  expect(drawn.replace(/^<link[^>]*>/, '')).toBe(`<p>${html}</p>`)
})

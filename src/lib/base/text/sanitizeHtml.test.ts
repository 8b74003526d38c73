import { expect, test } from 'vitest'
import { decodeEntities, htmlToText, isSafeUrl, sanitizeHtml } from './sanitizeHtml'

const rel = 'rel="noopener noreferrer"'

test.each([
  ['a script', 'a<SCRIPT src=x>alert(1)</script >b', 'ab'],
  ['a script in the halves of another', '<scr<script></script>ipt>alert(1)</script>ok', 'ok'],
  ['a script that never ends', '<script>1 < 2', '1 &lt; 2'],
  ['a tag inside an attribute', '<script x="</script>">alert(1)</script>', ''],
  ['a drawing, a template and a title', '<svg><path/></svg><template><p>x</template><title>t</title>', ''],
  ['names that only begin alike', '<header>a</header><framework>b</framework>', '<header>a</header>b'],
  ['a form', '<form action=x><input value=1>Go<select><option>A</select></form>', 'GoA'],
  ['comments and declarations', '<!doctype html><!-- <b>x</b> --><![CDATA[ <i> ]]>text<!-- open >', 'text'],
  ['a handler and an unquoted source', '<IMG SRC=a.png onerror=x>', '<img src="a.png" />'],
  ['a style beside a class', '<p style="top:0" class=big>x</p id=1>', '<p class="big">x</p>'],
  ['quotes in a value', `<b title='say "a" & <b'>x</b>`, '<b title="say &quot;a&quot; &amp; &lt;b">x</b>'],
  ['line breaks', 'a<br>b</br><hr/>', 'a<br />b<hr />'],
  [
    'a safe link',
    '<a href="/notes?a=1&b=2" rel=x target=_top>x</a>',
    `<a href="/notes?a=1&amp;b=2" ${rel}>x</a>`,
  ],
  ['a script behind a link', '<a href="java&#115;cript&Tab;&colon;alert(1)">x</a>', `<a ${rel}>x</a>`],
  ['a custom element', '<my-card>1 > 0 & "so"</my-card>', '1 &gt; 0 & "so"'],
])('%s', (_, markup, clean) => {
  expect(sanitizeHtml(markup)).toBe(clean)
  expect(sanitizeHtml(clean)).toBe(clean)
})

const png = 'data:image/png;base64,AAAA'

test.each([
  ['https://host/a', true],
  ['MAILTO:ann@nuvro.example', true],
  ['#part', true],
  ['/a//b', true],
  ['a:b', false],
  ['java\nscript:x', false],
  ['//host', false],
  ['\\\\host', false],
  ['/\\host', false],
  ['&bsol;&#x5c;host', false],
  [' ', false],
  [png, false],
])('a link to %j may stay: %s', (url, safe) => {
  expect(isSafeUrl(url)).toBe(safe)
})

test.each([
  [png, true],
  ['data:image/svg+xml;base64,AAAA', false],
  ['data:image/png,AAAA', false],
])('an image of %s may stay: %s', (url, safe) => {
  expect(isSafeUrl(url, { allowDataImage: true })).toBe(safe)
})

test.each([
  ['<p>One</p><p>Two</p>', 'One Two'],
  ['a<br class=x>b', 'a b'],
  ['<b>x</b>y', 'xy'],
  ['<script>x</script> 5 &LT; 6 &amp;lt; &#x1F600; &#1114112; &unknown;', '5 < 6 &lt; 😀 &unknown;'],
])('%s reads: %s', (markup, text) => {
  expect(htmlToText(markup)).toBe(text)
})

test('references are decoded once', () => {
  expect(decodeEntities('&amp;lt; &#38;lt;')).toBe('&lt; <')
})

test('a megabyte of unclosed markup is read like any other', () => {
  // Anything slower than linear would outlast the test run.
  const megabyteOf = (text: string) => text.repeat(1_000_000 / text.length)
  for (const trap of [
    '<script>',
    '<script',
    '<svg><math>',
    '<',
    '<!--',
    '<![CDATA[',
    '<a x="',
    '<input ',
    '</p ',
    '&#x',
  ]) {
    expect(/<(script|svg|!)/.test(sanitizeHtml(megabyteOf(trap)))).toBe(false)
    htmlToText(megabyteOf(trap))
  }
})

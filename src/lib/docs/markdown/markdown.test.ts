import { expect, test } from 'vitest'
import { blocksToHtml } from './blocksToHtml'
import { csvToMarkdownTable } from './csv'
import { inlineMdToHtml } from './inlineHtml'
import { likeBefore } from './likeBefore'
import { parseMarkdownBlocks } from './parseMarkdownBlocks'
import { resolveDocImagePath } from './resolveDocImagePath'
import { serializeMarkdownBlocks } from './serializeMarkdownBlocks'
import { splitIntoSlides } from './splitIntoSlides'
import { detectShortcutType, postLinkToQuote } from './typedText'

const rewritten = (text: string) => serializeMarkdownBlocks(parseMarkdownBlocks(text))
const htmlOf = (text: string) => blocksToHtml(parseMarkdownBlocks(text))

test.each([
  ['', 'p'],
  ['---\nx: 1\n---\n\n\n# A', 'frontmatter h1'],
  ['\n---\nx: 1\n---', 'divider h2'],
  ['a\nb\n---', 'p h2'],
  ['Title\r\n===\r\n\r\n***\r\n', 'h1 divider'],
  ['* [ ] a\n  more\n- [X] b\n\t5. c\n\n1) d', 'bullet task ordered p'],
  ['007. a\n1. b\n  0. c', 'ordered ordered ordered'],
  ['a\n2. b\n1. c', 'p ordered'],
  ['> a\nlazy\n>\nnot lazy', 'quote p'],
  ['    a\n\n\tb', 'code code'],
  ['~~~~py\n~~~\n~~~~~\n``` js\n```\n  ```\nopen\n\n# still code', 'code code code'],
  ['a | b\n-|-\n1 | 2 | 3\nafter', 'table p'],
  ['<DIV>\n# inside\n\n<span>x</span>\n<!-- open\n\nto the end', 'html p comment'],
])('%j is read as %s and written back as it was', (text, types) => {
  expect(parseMarkdownBlocks(text).map(({ type }) => type)).toEqual(types.split(' '))
  expect(rewritten(text)).toBe(text.replace(/\r\n$/, ''))
})

test.each([
  [
    'a letter changes no other line',
    '\ufeff# A\r\n \t\nb\n\r\n',
    '# A\n\nbs\n\n',
    '\ufeff# A\r\n \t\nbs\n\r\n',
  ],
  ['a new line ends like those around it', 'a\r\nb', 'a\nb\nc', 'a\r\nb\r\nc'],
  ['lines that change places keep their ends', 'a\r\nb\nc\r\nd', 'c\na\nb\nd', 'c\r\na\r\nb\nd'],
])('%s', (_, before, edited, after) => {
  expect(likeBefore(before, edited)).toBe(after)
})

// Read in one pass, each takes a moment. A pattern that starts anew at every piece would take many minutes.
test.each(['[', '![a](', '[a](b', '**a *', '~~a~', ' ', '|-', '<div ', '1', '`'])(
  'a very long line of %j that never closes is read to its end',
  piece => expect(htmlOf(`a\n${piece.repeat(200_000)}\nthe end`).includes('the end</')).toBe(true),
  60_000,
)

test.each([
  ['**a** and **b**', '<strong>a</strong> and <strong>b</strong>'],
  ['***a*** **a *b***', '<strong><em>a</em></strong> <strong>a <em>b</em></strong>'],
  ['2 * 3 * 4 ~~*a*~~ _b_', '2 * 3 * 4 <del><em>a</em></del> _b_'],
  ['*12*3.50* + 5*2 = *52*', '<em>12*3.50</em> + 5*2 = <em>52</em>'],
  ['2*(3+4)*5, 12*$3 + 5%*2, 40cm*30cm*9', '2*(3+4)*5, 12*$3 + 5%*2, 40cm*30cm*9'],
  ['*Review, 50*(4), 3', '<em>Review, 50</em>(4), 3'],
  ['**[**a**](u)** `*b*`', '<strong><a href="u">**a**</a></strong> <code data-md-inline="">*b*</code>'],
  ['[a](b[c d](e)', '[a](b<a href="e">c d</a>'],
  ['`a` <0> $& <b>', '<code data-md-inline="">a</code> &lt;0&gt; $&amp; &lt;b&gt;'],
  [
    '[![`a`](p"q)](u)',
    '<a href="u"><img src="p&quot;q" alt="`a`" data-md-image="" contenteditable="false"></a>',
  ],
])('inline %s', (text, html) => expect(inlineMdToHtml(text)).toBe(html))

test.each([
  ['a  \n  b\nc', '>a<br>  b\nc</p>'],
  ['<div>\nopen', '>&lt;div&gt;\nopen</div>'],
  ['<div class="md-cols"><div># A</div><div>b</div></div>', '<div data-md-col="" contenteditable="true"><h1'],
  ['<div class="md-cols">stray<div>a</div></div>', 'data-md-html'],
  ['```graph\n[]\n```', /<pre .*data-md-lang="graph">/s],
  ['```app\n{"slug":"Big"}\n```', /<pre .*data-md-lang="app">/s],
  ['```GAUGE wide\n\n not json\n```', '<span data-md-block-config="">not json</span>'],
  ['```ask\n{"ref":"above","prompt":"p"}\n```', '<span data-md-block-ref="">above</span><button'],
  ['```mission\n{"status":"error"}\n```', /Run again.*Send to task.*Steer/],
  ['```mission\n{"taskRef":" T-1 "}\n```', /Run<.*disabled="">Sent.*Task T-1 created\./],
])('%j is drawn with %s', (text, part) => expect(htmlOf(text)).toMatch(part))

test.each([
  ['a\n\n---\n\n***\n\nb\n\n---', ['a', 'b']],
  ['---\nonly: front\n---', []],
  ['a\n---\n\n```\n---\n```', ['a\n---\n\n```\n---\n```']],
  ['a\r\nb\r\n\r\n---\r\nc', ['a\r\nb', 'c']],
])('slides of %j', (text, slides) => expect(splitIntoSlides(text)).toEqual(slides))

test('a marker is a shortcut only when it is all that was typed', () => {
  const typed = ['### ', '+ ', '12. ', '- [] ', '> ', '```', '#', '[x] ', '####### ', '- a']
  expect(typed.map(text => detectShortcutType(text) ?? '').join()).toBe(
    'h3,bullet,ordered,task,quote,code,,,,',
  )
})

test.each([
  [
    'Hi\n\nall\nhttp://mobile.Twitter.com/ann/status/1/?s=2',
    '> Hi\n>\n> all\n> [Post by @ann](https://x.com/ann/status/1)',
  ],
  ['https://x.com/i/web/status/7', '>\n> [Post on X](https://x.com/i/status/7)'],
  ['https://x.com:8/ann/status/1', undefined],
  ['https://x.com/ann/likes', undefined],
  ['see https://example.com\nhttps://x.com/ann/status/1', undefined],
])('the post link %j', (text, quote) => expect(postLinkToQuote(text)).toBe(quote))

test.each([
  ['../../../img/x.png', '/img/x.png'],
  ['/abs/y.PNG', '/abs/y.PNG'],
  ['./my%20pic.png?v=2#top', '/notes/a/my pic.png'],
  ['100%.png', '/notes/a/100%.png'],
  ['notes.txt', null],
  ['//host/x.png', null],
  ['FILE:///x.png', null],
])('the picture %s', (link, path) => expect(resolveDocImagePath('/notes/a/doc.md', link)).toBe(path))

test('CSV becomes a table as wide as its longest row', () => {
  expect(csvToMarkdownTable('name\n"a|b\nc",\\,3')).toBe(
    '| name |   |   |\n| --- | --- | --- |\n| a\\|b<br>c | \\\\ | 3 |',
  )
  expect(csvToMarkdownTable('\n')).toBeNull()
})

import { expect, test } from 'vitest'
import { APPLICATION_ORIGIN } from '../../../shell/addresses'
import { editorPage } from './editorPage'

const TABLE = '| a | b |\n|:--|--:|\n| one‹› | two |'
const METRIC = '```metric\n{"label":"Beds","value":"4"}\n```'
const CSV = '```csv\na,b\n1,2\n```'
const SHOT = '![shot](../shot.gif)'
const DECK = '# A\n\n---\n\n# B‹›'

/** The document with its selection, the keys, and the document afterwards. */
const typing: Record<string, [string, string, string][]> = {
  'blocks and marks': [
    ['', '## Title{Enter}Words', '## Title\n\nWords'],
    ['', '> a{Enter}b{Enter}{Enter}after', '> a\n> b\n\nafter'],
    ['', '```{Enter}a{Enter}{Tab}b{Enter}{Enter}after', '```\na\n  b\n```\n\nafter'],
    ['```\none‹›\n```', '{Enter}```', '````\none\n```\n````'],
    ['', 'a `b` c ~~d~~ e `` ~~f~g~~', 'a `b` c ~~d~~ e `` ~~f~g~~'],
    ['', '`b`{ArrowLeft}{ArrowRight}{ArrowRight}x {Mod+b}bold{Mod+b} c', '`b`x **bold** c'],
    ['**one‹›two**', '{Enter}x', '**one**\n\n**xtwo**'],
    ['one‹›', '{Shift+Enter}two', 'one  \ntwo'],
    ['~~~\none‹›', '{ArrowDown}below', '~~~\none\n~~~\n\nbelow'],
    ['one‹›\n\ntwo', '{Enter}<!-- a{Enter}~~~ b', 'one\n\n<!-- a -->\n\n~~~ b\n~~~\n\ntwo'],
    ['soft\nwrapped‹›', '{Enter}new', 'soft\nwrapped\n\nnew'],
    ['a\none‹›\nb', ' two!', 'a\none two!\nb'],
    ['a\n‹one› two', '{Delete}new', 'a\nnew two'],
    ['a   \nb\\\nc\t \none‹›\nd  ', '!', 'a   \nb\\\nc\t \none!\nd  '],
    ['> a  \n> one‹›\n> b  ', '!', '> a  \n> one!\n> b  '],
    ['``` js\none‹›\n\n```', '!', '``` js\none!\n\n```'],
    ['one\n\n    code‹›\n      more', '!{Home}{Delete}- ', 'one\n\n```\n- ode!\n  more\n```'],
    ['one\n\n\tcode‹›\n\t  more', '!{Enter}new', 'one\n\n\tcode!\n\tnew\n\t  more'],
    ['1. a\n   ```\n   one‹›\n   ```', '{Enter}x', '1. a\n   ```\n   one\n   x\n   ```'],
    ['Title‹›\n---', 's', 'Titles\n---'],
    ['«\u00a0mot‹›\u00a0»,  two,\n  `three`', 's', '«\u00a0mots\u00a0»,  two,\n  `three`'],
    ['two,\n  `three‹›`', '{ArrowLeft}{ArrowLeft}{ArrowLeft}{ArrowLeft}{ArrowLeft}x', 'two,\n  x`three`'],
    ['# Head‹›\nclose', '{Enter}new', '# Head\n\nnew\n\nclose'],
    ['# Head‹›', '{Home}{Enter}{Backspace}{Backspace}', 'Head'],
    ['# Head\n\nwords‹›', '{Home}{Backspace}', '# Headwords'],
    ['Use `npm` now.\n\nThen‹› run.', '{Home}{Backspace} ', 'Use `npm` now. Then run.'],
    ['a **[he‹›re](b)** c', '{Enter}{Backspace}!', 'a **[he!re](b)** c'],
    ['---\na: 1\n---\n\nwords‹›', '{Home}{Backspace}{Alt+ArrowUp}!', '---\na: 1\n---\n\n!words'],
    ['# Head\n\n- one‹›', '{Mod+a}{Backspace}{Backspace}new', 'new'],
    [
      '‹one› two',
      '{Mod+k}example.com{Enter}{Mod+a}https://example.com/a_(b){Enter}!',
      '[one](https://example.com/a_%28b%29)! two',
    ],
  ],
  lists: [
    ['', '[ ] a{Enter}b{Enter}{Enter}after', '- [ ] a\n- [ ] b\n\nafter'],
    ['', '- [ ] a', '- [ ] a'],
    ['', '1. a{Enter}{Tab}b{Enter}c{Enter}{Enter}d', '1. a\n   1. b\n   2. c\n2. d'],
    ['', '12. June: the wedding', '12. June: the wedding'],
    ['', '24. 12. Christmas', '24. 12. Christmas'],
    ['', '24. - 26. December', '24. - 26. December'],
    ['', '- 25{Backspace}4. December{Enter}25. December', '- 24. December\n- 25. December'],
    ['', '1. a{Enter}b{Mod+a}{Backspace}- c', '- c'],
    ['- [x] one‹›two', '{Enter}', '- [x] one\n- [ ] two'],
    ['- long\n  item\n    - one‹›', 's{Enter}two', '- long\n  item\n    - ones\n    - two'],
    ['- a\n  - one‹›\n    lazy\n  - c', '{Shift+Tab}', '- a\n- one\n  lazy\n  - c'],
    ['- a\n- one‹›\n- c', '{Home}{Backspace}', '- a\n\none\n\n- c'],
    ['*   a  b\n*   one‹›\n    + c', '!{Enter}x', '*   a  b\n*   one!\n*   x\n    + c'],
    ['1. a\n\n1. one‹›\n\n   more', '!{Enter}x', '1. a\n\n1. one!\n\n1. x\n\n   more'],
    ['* a  b\n* one‹›\n  wrapped\n* c', '{Tab}', '* a  b\n  * one\n    wrapped\n* c'],
    [
      '* a\n* ‹b\n* c›\n\nd\n\n1. one\n2. two',
      '{Mod+x}{ArrowDown}{ArrowDown}{ArrowDown}{End}{Mod+v}!',
      '* a\n* \n\nd\n\n1. one\n2. two\n3. b\n4. c!',
    ],
    ['3. one‹›\n4. b\n   - c  d', '{Home}{Backspace}', 'one\n\n4. b\n   - c  d'],
    ['- [ ] a‹›\n- [x] b\n- c', '{Delete}{End}{Delete}', '- [ ] abc'],
    ['* a\n\n1. one‹›\n   - b\n2. two', '{Mod+d}', '* a\n\n1. one\n   - b\n2. two\n3. one\n   - b\n4. two'],
  ],
  'tables, columns and cards': [
    [TABLE, '|{Tab}{Tab}x', '| a | b |\n|:--|--:|\n| one\\| | two |\n| x |   |'],
    ['  |a|b|\n  |-|-|\n  |one‹›|`x|y`|  more|', '!', '  |a|b|\n  |-|-|\n  |one!|`x|y`|  more|'],
    [
      '| a     | b |\n|-------|---|\n| one‹›   |   2 |',
      '!!{Tab}0',
      '| a     | b |\n|-------|---|\n| one!! |  20 |',
    ],
    [
      '<div class="md-cols"><div>a</div></div>\n\none‹›',
      '!',
      '<div class="md-cols"><div>a</div></div>\n\none!',
    ],
    [TABLE, '{ArrowDown}below', '| a | b |\n|:--|--:|\n| one | two |\n\nbelow'],
    ['', '/table{Enter}x', '| x |   |   |\n| --- | --- | --- |\n|   |   |   |\n|   |   |   |'],
    [
      '',
      '/col{Enter}# a{Enter}b{Enter}c',
      '<div class="md-cols">\n<div># a\nb  \nc</div>\n<div></div>\n</div>',
    ],
    ['~~~ask\n{"prompt":"Why‹›", "n": 1}\n~~~', ' not?', '```ask\n{"prompt":"Why not?","n":1}\n```'],
  ],
  'commands, moves and slides': [
    ['keep **this** text‹›', ' /h2{Enter}', '## keep **this** text'],
    ['- one‹›', ' /quote{Enter}q', '- one\n\n> q'],
    ['', '/{ArrowDown}{Enter}a /h1{Escape}{Enter}b/c{Enter}d', '# a /h1\n\nb/c\n\nd'],
    ['a\n\nsoft\nwrapped‹›', '{Alt+ArrowUp}{Mod+d}', 'soft\nwrapped\n\nsoft\nwrapped\n\na'],
    [DECK, '{Alt+Shift+ArrowUp}{Alt+Shift+ArrowUp}', '# B\n\n---\n\n# A'],
    [DECK, ' /new{Enter}c', '# A\n\n---\n\n# B\n\n---\n\nc'],
    [DECK, ' /duplicate{Enter}', '# A\n\n---\n\n# B\n\n---\n\n# B'],
    [DECK, ' /delete{Enter}{End} /delete{Enter}', '# A'],
  ],
  'deleting beside what no key may delete': [
    [
      `Intro\n\n${METRIC}\n\n${METRIC}\n\nOutro‹›`,
      '{Home}{Backspace}{End}!',
      `Intro\n\n${METRIC}\n\n${METRIC}\n\nOutro!`,
    ],
    [
      `Intro\n\n${METRIC}\n\n${METRIC}\n\nOut‹›`,
      '{Backspace}{Backspace}{Backspace}{Backspace}{Backspace}',
      `Intro\n\n${METRIC}\n\n${METRIC}`,
    ],
    [
      'Intro‹›',
      '{Enter}/metric{Enter}{Backspace}',
      'Intro\n\n```metric\n{"label":"Metric","value":"0"}\n```',
    ],
    [
      `Intro‹›\n\n${METRIC}\n\n${METRIC}\n\nOutro`,
      '{Delete}{Control+Delete}!',
      `Intro!\n\n${METRIC}\n\n${METRIC}\n\nOutro`,
    ],
    [`Intro‹›\n\n${CSV}\n\n> one\n> two`, '{Delete}', `Intro\n\n${CSV}\n\n> one\n> two`],
    [
      `middle‹›\n\n${CSV}\n\n${TABLE.replace('‹›', '')}`,
      '{Delete}!',
      `middle!\n\n${CSV}\n\n${TABLE.replace('‹›', '')}`,
    ],
    [`# Head‹›\n\n${SHOT}\n\n${CSV}`, '{Delete}!', `# Head!\n\n${SHOT}\n\n${CSV}`],
    [`<!-- note -->\n\n‹Intro\n\n${CSV}\n\nOut›ro\n\n${METRIC}`, 'x', `<!-- note -->\n\nxro\n\n${METRIC}`],
    ['a\n\n---\n\n---\n\nb‹›', '{Home}{Backspace}', 'a\n\n---\n\nb'],
    ['* a\n* ‹one\n\nbetween\n\n+ two\n  + d› e\n+ f', '{Backspace}', '* a\n* e\n+ f'],
    ['- a\n- b‹›\n- c', '{Backspace}{Backspace}{Backspace}!', '- a!\n- c'],
    [`---\na: 1\n---\n\none‹›\n\n${METRIC}`, '{Mod+a}{Delete}new', '---\na: 1\n---\n\nnew'],
    [`${CSV}\n\none‹›`, '{Mod+a}{Delete}{Mod+z}{Mod+a}{Backspace}new', 'new'],
  ],
  undo: [
    ['* one‹›\n* two\n\n\n', '!{Mod+z}', '* one\n* two\n\n\n'],
    ['one‹› two', '!{Mod+z}?{Mod+z}{Mod+Shift+z}.', 'one?. two'],
    ['one‹›\n\nlast', '{Enter}x{Mod+z}2', 'one\n\n2\n\nlast'],
    ['one‹›', '{Enter}{Enter}{Enter}a{Enter}b{Mod+z}{Mod+z}c', 'one\n\nc'],
  ],
}

test.each(Object.entries(typing))('typing: %s', async (_, cases) => {
  const { open, type, draft } = await editorPage()
  for (const [before, keys, after] of cases) {
    await open(before)
    await type(keys)
    expect.soft(await draft(), `${before} ${keys}`).toBe(after)
  }
})

test('what is pasted becomes what it is meant as', async () => {
  const { page, surface, open, paste, type, draft, call } = await editorPage()
  const post = 'https://x.com/ann/status/1'
  const cases: [before: string, text: string, html: string | undefined, after: string][] = [
    ['', post, undefined, `>\n> [Post by @ann](${post})`],
    ['see‹›', post, undefined, `see[${post}](${post})`],
    ['‹one two› three', post, undefined, `[one two](${post}) three`],
    ['a ‹one\n\ntwo› b', post, undefined, `a ${post} b`],
    ['', '# A\r\n\r\n| a |\n|---|', undefined, '# A\n\n| a |\n|---|'],
    ['one‹›two', 'a\nb\n\nc', undefined, 'onea  \nb\n\nctwo'],
    ['```\none‹›\n```', '\n\n# b', '<h1>b</h1>', '```\none\n\n# b\n```'],
    ['one‹›', 'b', '<b style="color: red">b</b>', 'one**b**'],
    ['one‹›', 'a\tb', '<table><tr><td>a<td>b</table>', 'onea b'],
    ['', 'T\nx', '<b><h2>T</h2><ul><li><p>x</p></li></ul></b>', '## T\n\n- x'],
    ['', 'x', `<p><a href="${APPLICATION_ORIGIN}/a/b.md">x</a></p><footer></footer>`, '[x](a/b.md)'],
    [
      '',
      'T\nx',
      '<section><h2>T<img></h2><ul><li>x</ul><pre>a\n b</pre><table><tr><th>a<th>b<tr><td>1<td>2</table></section>',
      '## T\n\n- x\n\n```\na\n b\n```\n\n| a | b |\n| --- | --- |\n| 1 | 2 |',
    ],
    [
      '',
      'T\nx y',
      '<a href="https://e.com"><h2>T</h2><div>x <i>y</i></div> </a>',
      '## [T](https://e.com)\n\n[x *y*](https://e.com)',
    ],
    [
      '',
      'T\nx\ny\nz',
      '<ul><li><a href="https://e.com/a_(b)"><h3>T</h3><p>x</p></a><li><a name="n">y</a><div><ul><li>z</ul></div></ul>',
      '- [T](https://e.com/a_%28b%29)  \n  [x](https://e.com/a_%28b%29)\n- y\n  - z',
    ],
    [
      'a ‹one\n\nbetween\n\ntwo› b',
      'T x',
      '<div><h2 data-md-raw="lie">T</h2><ol start="3"><li><a href="https://e.com" onclick="x">x</a></ol></div>',
      'a\n\n## T\n\n3. [x](https://e.com)\n\nb',
    ],
  ]
  for (const [before, text, html, after] of cases) {
    await open(before)
    await paste(text, html)
    expect.soft(await draft(), `${before} ${text}`).toBe(after)
  }

  /** Answers the HTML that another program would get. */
  async function pasteCopied() {
    await page.evaluate(`{
      const read = event => { window.forOthers = event.clipboardData.getData('text/html') }
      addEventListener('paste', read, { once: true, capture: true })
    }`)
    await type('{Mod+v}')
    return page.evaluate<string>('forOthers')
  }
  const copied = '## one two\n\n```\nthree\nsecret\n```'
  await open(`${copied}\n\nlast‹›`)
  for (const word of ['two', 'three']) {
    await call('select', word, word)
    await type('{Mod+c}')
    await call('select', null, 'last')
    expect(await pasteCopied()).not.toMatch(/one|secret/)
  }
  expect(await draft()).toBe(`${copied}\n\nlastthreetwo`)

  const marked = '**two** [three](../a.md)'
  await open(`${marked}\n\nlast`)
  await call('select', 'two', 'three')
  await type('{Mod+c}')
  await call('select', null, 'last')
  expect(await pasteCopied()).toBe('<span><strong>two</strong> <a>three</a></span>')
  expect(await draft()).toBe(`${marked}\n\nlast${marked}`)

  const blocks = '|a|\n|-|\n\n![a](a.gif)\n\n```csv\nx,y\n```'
  await open(`keep ‹one\n\n${blocks}\n\ntwo›\n\nlast`)
  await type('{Mod+x}')
  await call('select', null, 'last')
  expect(await pasteCopied()).toMatch(
    /^<p>one<\/p><div><table>.*<th>a<\/th>.*<img src="data:image\/gif.*<pre>x,y<\/pre>/,
  )
  expect(await draft()).toBe(`keep\n\nlast\n\none\n\n${blocks}\n\ntwo`)

  await open('![shot](file:///shot.gif) one‹›')
  await expect.poll(() => surface.getByRole('img').getAttribute('src')).toContain('localhost')
  await type('!')
  expect(await draft()).toBe('![shot](file:///shot.gif) one!')

  await open('one‹›')
  await call('pastePicture', 'a\tb')
  expect(await draft()).toBe('onea b')
  await open('one‹›')
  await call('pastePicture')
  await expect.poll(draft).toBe('one![shot](data:image/gif;base64,R0lGODlh)')
})

test('the pointer ticks tasks, works cards and tables, opens links and drags blocks', async () => {
  const { page, surface, open, type, draft, heard } = await editorPage()
  const press = (name: string) => page.getByRole('button', { name }).first().click()

  await open('- [X] long\n  task')
  await surface.getByRole('checkbox').click()
  await expect.poll(heard).toEqual([['onChange', '- [ ] long\n  task']])
  await surface.getByRole('checkbox').click()
  await expect.poll(draft).toBe('- [X] long\n  task')

  const csv = '~~~csv\na,b\n1,2\n~~~'
  await open(csv)
  await press('Duplicate this block')
  expect(await draft()).toBe(`${csv}\n\n${csv}`)
  await press('Turn this CSV into an editable table')
  await press('Remove this block')
  expect(await draft()).toBe('| a | b |\n| --- | --- |\n| 1 | 2 |')

  await open(TABLE)
  await press('Add a column to the right')
  await press('Add a row below')
  await press('Remove this column')
  expect(await draft()).toBe('|   | b |\n| --- | --: |\n|   | two |\n|   |   |')

  await open('‹one› two')
  await press('Italic')
  await press('Link')
  await press('Cancel')
  await type('new')
  expect(await draft()).toBe('*new* two')

  await open('[site](https://example.com/)\n\nsoft\nwrapped')
  await surface.getByText('site').click()
  await surface.getByText('site').click({ modifiers: ['ControlOrMeta'] })
  expect(await heard()).toEqual([['openExternal', 'https://example.com/']])
  await surface.getByText('soft').hover()
  await page
    .getByTitle('Drag to move')
    .dragTo(surface.locator('p').first(), { targetPosition: { x: 9, y: 2 } })
  expect(await draft()).toBe('soft\nwrapped\n\n[site](https://example.com/)')
})

test('in a long document, keys reach blocks that are out of sight and harm no others', async () => {
  const { surface, open, type, draft } = await editorPage()
  const text = Array.from({ length: 600 }, (_, number) => `line${number}x`).join('\n\n')
  await open(text.replace('line300x', 'line300x‹›'))
  await type('{Delete}')
  const end = process.platform === 'darwin' ? 'Meta+ArrowDown' : 'Control+End'
  await type(`{${end}}!`)
  expect(await draft()).toBe(`${text.replace('line300x\n\n', 'line300x')}!`)
  expect(await surface.getAttribute('data-long')).toBe('')
})

test('a huge document shows what is scrolled to, and is edited and undone across what is not', async () => {
  const { surface, open, call, type, draft } = await editorPage()
  const text = Array.from({ length: 2400 }, (_, number) => `line${number}x`).join('\n\n')
  await open(text.replace('line300x', 'line300x‹›'))
  await type('{Delete}')
  const joined = text.replace('line300x\n\n', 'line300x')
  expect(await draft()).toBe(joined)

  const far = surface.locator('> p').nth(1800)
  await far.evaluate(block => block.scrollIntoView())
  await expect.poll(() => far.innerText()).toBe('line1801x')

  await call('select', 'line600x', 'line1200x')
  await type('!')
  expect(await draft()).toBe(joined.replace(/line600x.*line1200x/s, '!'))
  await type('{Mod+z}{Mod+z}?')
  expect(await draft()).toBe(text.replace('line300x', 'line300x?'))
})

test('the host hears of every edit, and never under another document', async () => {
  const { page, open, call, type, draft, heard } = await editorPage()
  await open('one‹›')
  await type('!')
  await expect.poll(heard).toEqual([['onChange', 'one!']])

  await type('?')
  await page.getByRole('button', { name: 'Restore' }).click()
  expect(await draft()).toBe('An earlier version')
  await call('select', null, 'version')
  await type('{Mod+z}')
  expect(await draft()).toBe('one!?')

  await call('select', null, 'one')
  await call('load', 'one changed\n\nfrom outside')
  await type('{Mod+z}s')
  expect(await draft()).toBe('ones changed\n\nfrom outside')

  await type('x')
  await call('load', '![a](a.png) ![b](a.png) other', '/other/doc.md')
  expect(await draft()).toBe('![a](a.png) ![b](a.png) other')
  await call('select', null, 'other')
  await type('s{Mod+a}{Mod+a}')
  await call('close')
  expect((await heard()).filter(([name]) => name !== 'onChange')).toEqual([
    ['readDocImage', '/other/a.png'],
    ['onSelectAllInSource'],
  ])
  expect(await heard()).toContainEqual(['onChange', '![a](a.png) ![b](a.png) others'])
})

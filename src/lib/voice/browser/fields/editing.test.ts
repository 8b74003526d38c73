import { expect, test } from 'vitest'
import { fieldsAtWork } from '../../../../../test/support/fieldsAtWork'
import { loadPageModule } from '../../../../../test/support/pageModule'

const open = fieldsAtWork()

const input = (value: string, selected = '') =>
  `<input aria-label="Note" value="${value}" data-it="${selected}">`
const region = (html: string, selected = '') =>
  `<div aria-label="Note" contenteditable="true" data-it="${selected}">${html}</div>`

const INSERT = 'insert_browser_focused_field_text'
const DELETE = 'delete_browser_focused_field_text'
const DELETE_NAMED = 'delete_browser_named_field_text'
const REPLACE_NAMED = 'replace_browser_named_field_text'

test('a named field is set and takes the focus; clearing moves no focus', async () => {
  const { act, say, held, events, hasFocus, page } = await open(
    '<label>Work email <input></label><label>Email address <input data-it></label>',
  )
  expect(await act('set_browser_named_field_text', { query: 'email', text: ' h\ni ' })).toMatchObject({
    message: 'Set browser field Email address.',
    observed: { matchScore: 1, valueLength: 3, selectionStart: 3 },
  })
  expect([await held(), await hasFocus(), await events()]).toEqual(['h i', true, ['input', 'change']])

  expect(await say('set_browser_focused_field_text', { text: 'my password' })).toBe(
    'Sensitive field text needs Dozadur Irerod.',
  )
  await act('set_browser_focused_field_text', { text: `${'a'.repeat(499)}😀` })
  expect(await held()).toBe('a'.repeat(499))

  await page.evaluate('it.blur()')
  expect((await act('clear_browser_named_field', { query: 'email' })).observed).toMatchObject({
    previousValueLength: 499,
  })
  expect([await held(), await hasFocus()]).toEqual(['', false])
})

test.each([
  ['<input type="password" value="7" data-it="focus">', 'active_element_not_supported'],
  ['<input readonly value="7" data-it="focus">', 'field_not_editable'],
  ['<button role="combobox" value="7" data-it="focus"></button>', 'field_not_editable'],
  ['<input type="number" value="7" data-it="focus">', 'field_value_not_accepted'],
  ['<input type="range" value="7" data-it="focus">', 'field_value_not_accepted'],
  ['<select data-it="focus"><option>7<option disabled>blue</select>', 'select_option_not_found'],
])('%s stays as it is: %s', async (html, code) => {
  const { say, held, events } = await open(html)
  expect(await say('set_browser_focused_field_text', { text: 'blue' })).toBe(
    `Could not set focused browser field: ${code}.`,
  )
  expect([await held(), await events()]).toEqual(['7', []])
})

test('in a drop-down list a text names an enabled option, and clearing chooses the empty one', async () => {
  const { act, held } =
    await open(`<select aria-label="Size" data-it="focus"><option value="">Choose<option value="large">Huge
    <option value="1" disabled>Large<option value="2">Large</select>`)
  await act('set_browser_named_field_text', { query: 'size', text: 'large' })
  expect(await held()).toBe('2')
  expect((await act('clear_browser_focused_field')).observed).toMatchObject({ previousValueLength: 5 })
  expect(await held()).toBe('')
})

test.each([
  [input('hello world', '2,7'), INSERT, '', 'heXYorld', 4],
  [input('abc', '1,2'), 'insert_browser_named_field_text', '', 'abcXY', 5],
  [input('hello world', '8'), DELETE, 'previous_word', 'hello rld', 6],
  [input('  alpha beta', '0'), DELETE, 'next_word', ' beta', 0],
  [input('hello world', '2,7'), DELETE, 'next_word', 'heorld', 2],
  [input('a😀b', '3'), DELETE, 'previous_character', 'ab', 1],
  [input('hello', '1,3'), 'replace_browser_focused_field_selection', '', 'hXYlo', 3],
  [input('hello', '1,3'), 'delete_browser_named_field_selection', '', 'hlo', 1],
  [input('  alpha beta gamma'), DELETE_NAMED, 'first_word', 'beta gamma', 0],
  [input('alpha beta gamma  '), DELETE_NAMED, 'last_word', 'alpha beta', 10],
  [input('alpha beta'), REPLACE_NAMED, 'first_word', 'XY beta', 2],
  [input('😀b'), REPLACE_NAMED, 'first_character', 'XYb', 2],
  [region('hello world', '2,7'), INSERT, '', 'heXYorld', null],
  [region('hello world', '11'), DELETE, 'previous_word', 'hello&nbsp;', null],
  [region('hello', '1,3'), 'replace_browser_named_field_selection', '', 'hXYlo', null],
  [region('<b>al</b>pha <img> <a>beta</a>'), DELETE_NAMED, 'first_word', '<img> <a>beta</a>', null],
  [
    region('<p>alpha</p><p><i>beta</i></p>'),
    REPLACE_NAMED,
    'last_word',
    '<p>alpha</p><p><i>XY</i></p>',
    null,
  ],
  [region('\n  ab<br>\n'), DELETE_NAMED, 'last_character', '\n  a<br>\n', null],
  [region('<i contenteditable="false">@Ann Lee</i> see you'), DELETE_NAMED, 'first_word', 'see you', null],
  [region('Yours, Ann <img>'), DELETE_NAMED, 'last_word', 'Yours,<img>', null],
  [
    region('a<hr contenteditable="false">'),
    'insert_browser_named_field_text',
    '',
    'a<hr contenteditable="false">XY',
    null,
  ],
  [input('今日は良い天気です。'), DELETE_NAMED, 'last_word', '今日は良い天気', 7],
])('%j, %s %s leaves %j', async (html, kind, target, after, cursorPosition) => {
  const { act, held, hasFocus } = await open(html)
  expect(await act(kind, { query: 'note', text: 'XY', target })).toMatchObject({
    ok: true,
    observed: { cursorPosition },
  })
  expect([await held(), await hasFocus()]).toEqual([after, true])
})

test('an editor that writes its own text is asked to, and clearing it moves no focus', async () => {
  const { act, page, held, hasFocus } = await open(`${region('<p>old</p>')}<script>
    const asked = []
    addEventListener('beforeinput', event => {
      event.preventDefault()
      asked.push([event.inputType, event.data, String(getSelection())])
    })</script>`)
  await act('clear_browser_named_field', { query: 'note' })
  expect(await hasFocus()).toBe(false)
  await act('set_browser_named_field_text', { query: 'note', text: 'new' })
  await act(REPLACE_NAMED, { query: 'note', target: 'first_character', text: 'c' })
  expect(await page.evaluate('asked')).toEqual([
    ['deleteContentBackward', null, 'old'],
    ['insertText', 'new', 'old'],
    ['insertText', 'c', 'o'],
  ])
  expect(await held()).toBe('<p>old</p>')
})

test.each([
  [
    `${region('<p>old</p>')}<script>addEventListener('beforeinput', event => event.preventDefault())</script>`,
  ],
  [
    `<input aria-label="Note" value="old" data-it oninput="setTimeout(() => { this.value = this.value.replace(/\\W.*/, '') })">`,
  ],
  ['<input aria-label="Note" value="old" maxlength="4" data-it>'],
  [
    `<div oninput="setTimeout(() => { this.innerHTML = this.innerHTML; it = document.querySelector('input') })">
    <input aria-label="Note" name="note" value="old" data-it></div>`,
  ],
])('what the page takes back is not told as done: %s', async html => {
  const { say, held } = await open(html)
  const before = await held()
  for (const [kind, deed] of [
    ['set_browser_named_field_text', 'set'],
    ['insert_browser_named_field_text', 'insert'],
  ] as const)
    expect(await say(kind, { query: 'note', text: '(5) 6' })).toBe(
      `Could not ${deed} browser field note: field_value_not_accepted.`,
    )
  expect(await held()).toBe(before)
})

test.each([
  ['1250', '(Number(this.value.replace(".", "")) / 100).toFixed(2)', '7'],
  ['1', 'Math.max(10, this.value)', '7'],
  ['1250', 'Number(this.value).toLocaleString("en", { minimumFractionDigits: 2 })', '1,250.00'],
  ['12052026', 'this.value.replace(/^(..)(..)(....)$/, "$1.$2.$3")', '12.05.2026'],
])('of the text %s, which a page writes as %s, stays %s', async (text, written, after) => {
  const { act, held } = await open(
    `<input aria-label="Note" value="7" data-it oninput='if (this.value !== "7") this.value = ${written}'>`,
  )
  expect((await act('set_browser_named_field_text', { query: 'note', text })).ok).toBe(after !== '7')
  expect(await held()).toBe(after)
})

test('each edit tells the page what kind it was', async () => {
  const { act, events } = await open(input('a b c', '0'))
  await act(INSERT, { text: 'X' })
  await act(DELETE, { target: 'next_character' })
  await act(DELETE_NAMED, { query: 'note', target: 'last_word' })
  await act(REPLACE_NAMED, { query: 'note', target: 'last_word', text: 'Y' })
  expect(await events()).toEqual(
    ['insertText X', 'deleteContentForward', 'deleteContentBackward', 'insertReplacementText Y'].flatMap(
      edit => [`input ${edit}`, 'change'],
    ),
  )
})

test.each([
  [input('a', '0'), DELETE, 'previous_character', 'no_focused_field_text_to_delete'],
  [input('  '), DELETE_NAMED, 'last_word', 'no_named_field_text_to_delete'],
  [region('send it', '0'), INSERT, '', 'focused_field_insert_unsafe'],
  [
    region('a', '0'),
    'select_browser_focused_field_text',
    'start',
    'focused_field_selection_target_unsupported',
  ],
  [
    input('a', '0'),
    'select_browser_focused_field_text',
    'All',
    'Unsupported focused browser field selection',
  ],
  [
    '<input aria-label="Note" type="email" value="a" data-it>',
    DELETE_NAMED,
    'last_word',
    'named_field_delete_target_unsupported',
  ],
  [
    '<input aria-label="Note" type="number" data-it>',
    'move_browser_named_field_cursor',
    'end',
    'named_field_cursor_target_unsupported',
  ],
])('%j, %s %s is refused: %s', async (html, kind, target, reason) => {
  const { say, events, hasFocus } = await open(html)
  const hadFocus = await hasFocus()
  expect(await say(kind, { query: 'note', text: 'XY', target })).toContain(`${reason}.`)
  expect([await events(), await hasFocus()]).toEqual([[], hadFocus])
})

test('selecting and moving the caret work in a read-only field and in a region, without an event', async () => {
  const { act, say, page, events } = await open(
    `<input value="hello world" readonly data-it="2,7">${region('a   b ')}`,
  )
  await act('select_browser_focused_field_text', { target: 'end' })
  expect(await page.evaluate('[it.selectionStart, it.selectionEnd]')).toEqual([7, 11])
  expect(await say('move_browser_focused_field_cursor', { target: 'start' })).toBe(
    'Moved focused browser field cursor to start.',
  )
  expect(await page.evaluate('it.selectionEnd')).toBe(0)

  await act('select_browser_named_field_text', { query: 'note' })
  expect(await page.evaluate('String(getSelection())')).toBe('a b')
  expect(
    (await act('move_browser_named_field_cursor', { query: 'note', target: 'end' })).observed,
  ).toMatchObject({ cursorPosition: 3 })
  expect(await events()).toEqual([])
})

test('a form made with React takes every kind of change into its state', async () => {
  const { act, page, clipboard } = await open('<body>')
  await loadPageModule(page, 'test/page/reactForm.tsx')
  const state = async () => JSON.parse(await page.innerText('output'))
  clipboard.text = 'Ada'
  for (const [kind, fields, changed] of [
    ['set_browser_named_field_text', { query: 'name', text: 'Bo' }, { name: 'Bo' }],
    ['paste_clipboard_to_browser_focused_field', {}, { name: 'Ada' }],
    [INSERT, { text: 'm' }, { name: 'Adam' }],
    ['clear_browser_named_field', { query: 'note' }, { note: '' }],
    ['set_browser_named_field_option', { query: 'size', text: 'l' }, { size: 'L' }],
    ['step_browser_focused_field_option', { direction: 'previous' }, { size: 'M' }],
    ['step_browser_named_field', { query: 'amount', count: 2 }, { amount: '3' }],
    ['step_browser_named_field', { query: 'loudness', count: 3 }, { loudness: 8 }],
    ['toggle_browser_named_checkable', { query: 'gift' }, { gift: true }],
    ['select_browser_named_radio', { query: 'fast' }, { speed: 'fast' }],
    ['toggle_browser_named_checkable', { query: 'dark' }, { dark: true }],
    ['select_browser_named_radio', { query: 'paper' }, { wrap: 'paper' }],
    ['paste_clipboard_to_browser_named_field', { query: 'note' }, { note: 'Ada' }],
  ] as const) {
    expect(await act(kind, fields), kind).toMatchObject({ ok: true })
    expect(await state(), kind).toMatchObject(changed)
  }
})

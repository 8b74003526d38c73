import { expect, test } from 'vitest'
import { fieldsAtWork } from '../../../../../test/support/fieldsAtWork'
import { fieldActions } from './fieldActions'

const open = fieldsAtWork()

const KEY = `sk-${'a'.repeat(12)}`

test('a name finds the best visible field that is safe; only an action that reads finds a disabled one', async () => {
  const { act, say } =
    await open(`<input aria-label="Work email" value="work"><input aria-label="email" hidden>
    <input aria-label="email" type="password"><input aria-label="email to sign in"><input aria-label="Email address" disabled>`)
  expect(await act('browser_named_field_status', { query: 'EMAIL' })).toMatchObject({
    message: 'Browser field Email address: empty.',
    observed: { query: 'EMAIL', index: 4, matchScore: 1, type: 'text', disabled: true, checked: null },
  })
  expect(await say('copy_browser_named_field_value', { query: 'email' })).toBe(
    'Copied browser field Work email value to clipboard.',
  )
  expect(await act('browser_named_field_status', { query: 'phone' })).toMatchObject({
    error: 'Could not read browser field phone: no_safe_named_field_status.',
    observed: { frontApp: 'Google Chrome', query: 'phone', label: '' },
  })
})

test('no action asks the browser about a field that is named after a secret', async () => {
  const { say, browser } = await open('')
  const targets: Record<string, string> = { select: 'all', move: 'end' }
  for (const kind of Object.keys(fieldActions).filter(kind => kind.includes('named'))) {
    const target = targets[kind.split('_')[0]!] ?? 'last_word'
    expect(await say(kind, { query: 'API key', text: 'hi', target }), kind).toMatch(
      /^Sensitive .* Dozadur Irerod\.$/,
    )
    expect(await say(kind, { query: ' ' }), kind).toMatch(/^Missing browser .* name\.$/)
  }
  expect(browser.scripts).toEqual([])
})

test('with nothing to work on, each action says so with a code of its own', async () => {
  const { act, clipboard } = await open('')
  const targets: Record<string, string> = {
    move: 'end',
    delete_browser_named_field_text: 'last_word',
    replace: 'last_word',
  }
  clipboard.text = 'kept'
  for (const kind of Object.keys(fieldActions)) {
    const answer = await act(kind, {
      query: 'Note',
      text: 'hi',
      target: targets[kind] ?? targets[kind.split('_')[0]!],
    })
    expect(JSON.stringify(answer), kind).toMatch(
      answer.ok ? /No browser \w+ is focused\..*"active":false/ : /\bno_\w+/,
    )
  }
  expect(clipboard.text).toBe('kept')
})

test.each([
  [
    '<label>Email <input name="email" id="email" data-it="focus"></label>',
    'field: Email email email',
    { isField: true },
  ],
  ['<input type="email" data-it="focus">', 'field: input email', { selectionStart: null }],
  ['<a href="/" data-it="focus">Home</a>', 'element: Home Home', { isField: false, valuePreview: 'Home' }],
  [
    '<input type="password" value="x" data-it="focus">',
    'field: input password',
    { valuePreview: '[redacted]', valueLength: null },
  ],
])('the focused %s is told as %s', async (html, described, observed) => {
  const { act } = await open(html)
  expect(await act('browser_focused_field_status')).toMatchObject({
    message: `Focused browser ${described}.`,
    observed,
  })
})

test.each([
  ['<input aria-label="X" type="checkbox" checked>', 'X: checked'],
  ['<p aria-label="X" role="radio">o</p>', 'X o o: not selected'],
  ['<hr aria-label="X" role="slider" aria-valuenow="3" aria-valuetext="Loud">', 'X: Loud'],
  ['<button aria-label="X" role="combobox">Red</button>', 'X Red Red: Red'],
])('the named %s is told as %s', async (html, described) => {
  const { say } = await open(html)
  expect(await say('browser_named_field_status', { query: 'x' })).toBe(`Browser field ${described}.`)
})

test('no way of reading lets a secret out', async () => {
  const reads = Object.keys(fieldActions).filter(kind => /^(browser|copy)_/.test(kind))
  for (const html of [
    `<input aria-label="Note" value="${KEY}" data-it="0,15">`,
    `<input aria-label="Note" type="email" value="${KEY}" data-it="focus">`,
    '<input aria-label="Note" type="password" value="aaaaaaaaaaaa" data-it="0,12">',
    '<b id="key">API key</b><input aria-labelledby="key" name="note" value="aaaaaaaaaaaa" data-it="0,12">',
    `<p aria-label="Note" contenteditable="true" data-it="0,15">${KEY}</p>`,
    '<input aria-label="Note" style="-webkit-text-security: disc" value="aaaaaaaaaaaa" data-it="0,12">',
    '<input aria-label="Note" name="userPassword" value="aaaaaaaaaaaa" data-it="0,12">',
    '<input aria-label="Note" autocomplete="current-password" value="aaaaaaaaaaaa" data-it="0,12">',
    '<input aria-label="Note" name="cardPin" value="aaaaaaaaaaaa" data-it="0,12">',
    '<input aria-label="Note" value="4111 1111 1111 1111" data-it="0,19">',
  ]) {
    const { act, clipboard } = await open(html)
    for (const kind of reads)
      expect(JSON.stringify(await act(kind, { query: 'note' })), kind).not.toMatch(/aaaa|4111/)
    expect(clipboard.text).toBe('')
  }
})

test('a value or a selection is copied exactly, and a long selection is spoken in part', async () => {
  const text = `a  b\n${'c'.repeat(300)}`
  const { act, say, clipboard, page } = await open(`<textarea aria-label="Note" data-it="1,301"></textarea>`)
  clipboard.text = 'old'
  expect((await act('copy_browser_focused_field_value')).observed).toMatchObject({ empty: true })
  expect(clipboard.text).toBe('')
  expect(await say('browser_focused_field_selection_status')).toBe(
    'Could not read focused browser field selection: no_focused_field_selection_to_read.',
  )

  await page.evaluate(`it.value = ${JSON.stringify(text)}; it.setSelectionRange(1, 301)`)
  await act('copy_browser_named_field_value', { query: 'note' })
  expect(clipboard.text).toBe(text)
  for (const kind of ['copy_browser_focused_field_selection', 'copy_browser_named_field_selection']) {
    clipboard.text = ''
    expect((await act(kind, { query: 'note' })).observed).toMatchObject({
      selectionLength: 300,
      selectionEnd: 301,
    })
    expect(clipboard.text).toBe(text.slice(1, 301))
  }
  expect(await say('browser_named_field_selection_status', { query: 'note' })).toBe(
    `Browser field Note selection: b ${'c'.repeat(157)}….`,
  )
})

test.each([
  [
    '<input aria-label="X" type="checkbox" required data-it="focus">',
    /field issue: X - .+[^.]\.$/,
    ['valueMissing'],
  ],
  [
    '<hr aria-label="X" role="textbox" aria-required="true" tabindex="0" data-it="focus">',
    /field issue: X\.$/,
    [],
  ],
  ['<input aria-label="X" required value="a" data-it="focus">', /field is valid: X\.$/, []],
])('the validity of %s', async (html, message, flags) => {
  const { act } = await open(html)
  for (const kind of ['browser_focused_field_validation', 'browser_named_field_validation'])
    expect(await act(kind, { query: 'x' })).toMatchObject({
      message: expect.stringMatching(message),
      observed: { flags },
    })
})

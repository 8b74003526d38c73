import { expect, test } from 'vitest'
import { fieldsAtWork } from '../../../../../test/support/fieldsAtWork'

const open = fieldsAtWork()

test('of many options, forty are kept and eight spoken; those that differ in case count once', async () => {
  const options = Array.from({ length: 50 }, (_, number) => `<option>N${number}<option>n${number}`).join('')
  const { act } = await open(`<select aria-label="Size" data-it="focus">${options}</select>`)
  for (const kind of ['browser_focused_field_options', 'browser_named_field_options'])
    expect(await act(kind, { query: 'size' })).toMatchObject({
      message: expect.stringContaining(
        'options for Size: N0 selected, N1, N2, N3, N4, N5, N6, N7, and 32 more.',
      ),
      observed: { count: 40 },
    })
})

test('an equal option wins, a disabled one is passed over, and stepping never wraps', async () => {
  const { act, say, held } = await open(
    `<label>Hue <select data-it="focus"><option>Light blue<option>Blue
    <optgroup disabled><option>Red</optgroup><option>Green</select></label>`,
  )
  expect(await say('set_browser_focused_field_option', { text: 'blue' })).toBe(
    'Set focused browser field Hue to Blue.',
  )
  expect(await act('set_browser_focused_field_option', { text: 'red' })).toMatchObject({
    error: 'Could not set focused browser option for Hue.',
    observed: { requested: 'red', reason: 'option_not_found' },
  })
  expect(await say('step_browser_focused_field_option', { direction: 'up' })).toBe(
    'Selected next focused browser option for Hue: Green.',
  )
  expect(await say('step_browser_focused_field_option')).toBe(
    'Could not step focused browser option for Hue: focused_option_step_boundary.',
  )
  expect(await held()).toBe('Green')

  await act('set_browser_named_field_option', { query: 'hue', text: 'light' })
  expect(await say('browser_focused_field_options')).toContain(
    ': Light blue selected, Blue, Red disabled, Green.',
  )
})

test.each([
  ['L', '<option>XL', 'A'],
  ['us', '<option>Austria', 'A'],
  ['2', '<option value="2">3 guests', 'A'],
  ['3', '<option>30<option>03', '03'],
  ['9:00', '<option>19:00<option>09:00', '09:00'],
  ['zurich', '<option>Zürich', 'Zürich'],
])('"%s" beside A and %s chooses %s', async (text, options, chosen) => {
  const { act, held } = await open(`<select aria-label="Size" data-it><option>A${options}</select>`)
  for (const kind of ['set_browser_named_field_option', 'set_browser_named_field_text'])
    expect((await act(kind, { query: 'size', text })).ok, kind).toBe(chosen !== 'A')
  expect(await held()).toBe(chosen)
})

test('options come from suggestions and from lists that the page draws itself', async () => {
  const { say, held, page } =
    await open(`<input aria-label="City" list="cities" data-it><datalist id="cities"><option value="OSL">Oslo<option>Rome</datalist>
    <ul aria-label="Fruit" role="listbox" id="fruit"><li role="option" aria-selected="true">Fig<li role="option" id="kiwi">Kiwi</ul>
    <button aria-label="Snack" role="combobox" aria-controls="fruit"></button>
    <select aria-label="Sort"><option>A<option>B</select><select aria-label="Sort order"></select>`)
  expect(await say('set_browser_named_field_option', { query: 'city', text: 'oslo' })).toBe(
    'Set browser option City to Oslo.',
  )
  expect(await held()).toBe('OSL')
  await say('step_browser_named_field_option', { query: 'city' })
  await say('set_browser_named_field_text', { query: 'city', text: 'Oslo' })
  expect(await say('step_browser_named_field_option', { query: 'city' })).toContain('City: Rome')
  expect(await say('step_browser_named_field_option', { query: 'fruit' })).toBe(
    'Selected next browser option Fruit fruit: Kiwi.',
  )
  expect(await page.locator('[aria-activedescendant=kiwi] [aria-selected=true]').innerText()).toBe('Kiwi')
  expect(await say('set_browser_named_field_option', { query: 'snack', text: 'fig' })).toContain(
    ': option_field_not_editable.',
  )
  expect(await say('step_browser_named_field_option', { query: 'sort' })).toContain(
    ': named_option_step_unsafe.',
  )
})

test('an option that the page draws itself is pressed when it is chosen, and never for a step or a risky one', async () => {
  const { say, held, page } = await open(`<form action="/sent">
    <input aria-label="City" role="combobox" aria-controls="cities" data-it><div id="cities" role="listbox"></div></form>
    <script>
      const draw = () => {
        cities.innerHTML = ['Oslo', 'Rome', 'Delete all'].map(city => '<button role="option">' + city + '</button>').join('')
      }
      cities.onclick = event => { document.title = event.target.textContent }
      document.querySelector('input').oninput = draw
      draw()
    </script>`)
  await say('set_browser_named_field_option', { query: 'city', text: 'rome' })
  expect(await page.title()).toBe('Rome')
  await say('step_browser_named_field_option', { query: 'city', direction: 'previous' })
  expect([await page.title(), await held()]).toEqual(['Rome', 'Oslo'])
  expect(await say('set_browser_named_field_option', { query: 'city', text: 'delete all' })).toBe(
    'Could not set browser option city: named_option_not_found.',
  )
  expect([await page.title(), await held()]).toEqual(['Rome', 'Oslo'])
})

test('a box or a switch is clicked, and only when it must change', async () => {
  const { act, say, events } = await open(
    `<input aria-label="Gift" type="checkbox" data-it="focus">
    <hr aria-label="Dark" role="switch" aria-checked="mixed" onclick="setTimeout(() => { this.ariaChecked = 'true' })">
    <label>Wrap <input type="checkbox" style="display: none"></label>`,
  )
  expect(await say('toggle_browser_focused_checkable')).toBe('Checked focused browser control Gift.')
  expect((await act('toggle_browser_focused_checkable', { checked: true })).observed).toMatchObject({
    checked: true,
    changed: false,
  })
  expect(await events()).toEqual(['click', 'input', 'change'])
  expect(await say('toggle_browser_named_checkable', { query: 'dark' })).toBe('Checked browser control Dark.')
  expect((await events()).slice(3)).toEqual(['click', 'input', 'change'])
  expect(await say('toggle_browser_named_checkable', { query: 'wrap' })).toBe('Checked browser control Wrap.')
})

test('a switch or a radio that is a submit button is clicked, and sends no form', async () => {
  const { say, events } = await open(
    `<form action="/sent" onclick="event.target.ariaChecked = 'true'">
    <button role="switch">Dark</button><button role="radio">Fast</button></form>`,
  )
  await say('toggle_browser_named_checkable', { query: 'dark' })
  await say('select_browser_named_radio', { query: 'fast' })
  expect(await events()).toEqual(['click', 'input', 'change', 'click', 'input', 'change'])
})

test('a change that the page undoes is no success', async () => {
  const { say } = await open(`<form onclick="return false">
    <input aria-label="Gift" type="checkbox"><input aria-label="Slow" type="radio"></form>
    <button type="button" role="switch" aria-checked="false">Dark</button>
    <input aria-label="Amount" type="number" value="3" oninput="setTimeout(() => { this.value = 3 })">`)
  expect(await say('step_browser_named_field', { query: 'amount' })).toBe(
    'Could not step browser field amount: field_value_not_accepted.',
  )
  expect(await say('toggle_browser_named_checkable', { query: 'gift' })).toBe(
    'Could not toggle browser control gift: field_value_not_accepted.',
  )
  expect(await say('select_browser_named_radio', { query: 'slow' })).toBe(
    'Could not select browser radio slow: field_value_not_accepted.',
  )
  expect(await say('toggle_browser_named_checkable', { query: 'dark' })).toBe(
    'Could not toggle browser control dark: field_value_not_accepted.',
  )
})

test.each([
  [
    'input type="number" max="10" value="9"',
    { count: 3.7 },
    'Increased focused browser field Qty 3 steps.',
    '10',
  ],
  ['input type="number" max="10" value="12"', {}, 'Focused browser field Qty stays at 12.', '12'],
  [
    'input type="number" step="any" value="0.5"',
    { direction: 'down', count: 25 },
    'Decreased focused browser field Qty 10 steps.',
    '-9.5',
  ],
  ['input type="date" value="2030-01-31"', {}, 'Increased focused browser field Qty.', '2030-02-01'],
  [
    'input type="date" step="any" value="2030-01-31"',
    {},
    'Could not step focused browser field: field_step_failed.',
    '2030-01-31',
  ],
  [
    'p role="spinbutton" aria-valuenow="0.1" aria-valuestep="0.2"',
    {},
    'Increased focused browser field Qty 0.3 0.3.',
    '0.3',
  ],
])('<%s> stepped by %j: %s', async (tag, step, answer, after) => {
  const { say, held } = await open(`<${tag} aria-label="Qty" tabindex="0" data-it="focus"></p>`)
  expect([await say('step_browser_focused_field', step), await held()]).toEqual([answer, after])
})

test('a focused summary is available, and opens', async () => {
  const { say, page } = await open('<details><summary data-it="focus">Details</summary></details>')
  expect(await say('browser_focused_page_control_status')).toBe(
    'Focused browser button Details Details is available.',
  )
  expect(await say('activate_browser_focused_control')).toBe(
    'Activated focused browser button Details Details.',
  )
  expect(await page.locator('details[open]').count()).toBe(1)
})

test.each([
  ['<button data-it="focus">Next</button>', 'active_control_is_submit'],
  [
    '<form id="f"></form><button form="f"><i role="button" tabindex="0" data-it="focus">Next</i></button>',
    'active_control_is_submit',
  ],
  ['<form><p role="button" tabindex="0" data-it="focus">Next</p></form>', 'active_role_button_in_form'],
  ['<button type="button" data-it="focus">Sign in</button>', 'active_control_label_blocked'],
  ['<a href="javascript:alert(1)" data-it="focus">Next</a>', 'active_link_protocol_blocked'],
  ['<a href="https://[" data-it="focus">Next</a>', 'active_link_url_invalid'],
  ['<input data-it="focus">', 'active_element_not_activatable'],
])('%s is not safe: %s', async (html, code) => {
  const { say, events } = await open(html)
  expect(await say('browser_focused_page_control_status')).toBe(
    'Focused browser control is not safe for the direct voice bridge.',
  )
  expect(await say('activate_browser_focused_control')).toBe(
    `Could not activate focused browser control: ${code}.`,
  )
  expect(await events()).toEqual([])
})

test('the link around the focus is copied, opened and followed with its whole address', async () => {
  const address = `https://shop.example/${'a'.repeat(300)}`
  const { say, clipboard, browser, page } = await open(
    `<a href="${address}" title="[1]"><span tabindex="0" data-it="focus">Go</span></a>`,
  )
  expect(await say('copy_browser_focused_link_url')).toBe(
    'Copied focused browser link [1] Go Go URL to clipboard.',
  )
  expect(clipboard.text).toBe(address)
  await say('copy_browser_focused_link_markdown')
  expect(clipboard.text).toBe(`[\\[1\\] Go Go](${address})`)
  await say('open_browser_focused_link_new_tab')
  expect(browser.opened).toEqual([address])

  await page.focus('a')
  expect(await say('activate_browser_focused_control')).toBe('Activated focused browser link [1] Go Go.')
  await page.waitForURL(address)
})

test.each([
  ['href="mailto:a@b.example"', 'focused_link_new_tab_protocol_blocked'],
  ['href="/" aria-disabled="true"', 'focused_link_new_tab_unsafe'],
  ['href="/" title="Share"', 'focused_link_new_tab_unsafe'],
])('a link with %s is not opened', async (attributes, code) => {
  const { say, browser } = await open(`<a ${attributes} data-it="focus">Go</a>`)
  expect(await say('open_browser_focused_link_new_tab')).toBe(
    `No safe focused browser link found for new tab: ${code}.`,
  )
  expect(browser.opened).toEqual([])
})

import { expect, test } from 'vitest'
import { pageActionsAtWork } from '../../../../../test/support/pageActionsAtWork'

const open = pageActionsAtWork()

const FIELDS = `<input name="filled" required value="x"><input name="fixed" readonly><input name="note">
  <input name="mail" type="email" value="x"><input name="gone" hidden><input name="terms" type="checkbox" required>
  <div contenteditable="true" aria-required="true">my password</div>`
const CONTROLS = `<a href="/1">One</a><button>Typeless</button><a href="mailto:a@b">Mail</a><a href="/in">Sign in</a>
  <form id="f"><div role="button" tabindex="0">Inside</div></form><button role="button" form="f">Outside</button>
  <button type="button">Two</button><button type="button" disabled>Off</button><a href="/3">Three</a>`
const HEADINGS = '<h1>Top</h1><h2> </h2><h2>Secret plan</h2><h3 hidden>Unseen</h3><h2>Last</h2>'
const LANDMARKS =
  '<main aria-label="Outer"><section><h2>Inner</h2></section></main><nav role="tablist">Tabs</nav>'

test.each([
  [
    'focus_browser_form_field',
    FIELDS,
    [
      ['next_empty', 'Focused next empty browser field note.'],
      ['next_invalid', 'Focused next invalid browser field mail.'],
      ['next_empty', 'Focused next empty browser field terms.'],
      ['next_empty', 'Focused next empty browser field note.'],
      ['first_required', 'Focused first required browser field terms.'],
    ],
  ],
  [
    'focus_browser_page_control',
    CONTROLS,
    [
      ['first_button', 'Focused first button browser control Two Two.'],
      ['next_link', 'Focused next link browser control Three Three.'],
      ['next_control', 'Focused next control browser control One One.'],
      ['next_control', 'Focused next control browser control Two Two.'],
    ],
  ],
  [
    'focus_browser_heading',
    HEADINGS,
    [
      ['h2', 'Focused h2 browser heading [redacted].'],
      ['next_heading', 'Focused next heading browser heading Last.'],
      ['next_h2', 'Focused next h2 browser heading [redacted].'],
      ['h3', 'No matching browser heading found for h3.'],
    ],
  ],
  [
    'focus_browser_landmark',
    LANDMARKS,
    [
      ['first_landmark', 'Focused first landmark browser landmark Outer.'],
      ['next_landmark', 'Focused next landmark browser landmark Inner.'],
      ['next_landmark', 'Focused next landmark browser landmark tablist.'],
      ['navigation', 'Focused navigation browser landmark tablist.'],
      ['search', 'No matching browser landmark found for search.'],
    ],
  ],
])('%s walks the page', async (kind, html, steps) => {
  const { act } = await open(html)
  for (const [target, sentence] of steps) {
    const { message, error } = await act(kind, { target })
    expect(message ?? error).toBe(sentence)
  }
})

test('a field is found by its words in any order, and its text is selected', async () => {
  const { act, page } = await open(`<label>Work email <input value="a@b"></label>${FIELDS}
    <label>City name <input></label><label>City <input name="town"></label>`)
  const focused = (query: string) => act('focus_browser_control', { query })
  expect(await focused('email work')).toMatchObject({
    message: 'Focused browser field Work email.',
    observed: { score: 60, index: 1 },
  })
  expect(
    await page.evaluate('[document.activeElement.selectionStart, document.activeElement.selectionEnd]'),
  ).toEqual([0, 3])
  expect((await focused('city')).message).toBe('Focused browser field City town.')
  expect((await focused('mail email')).observed).toMatchObject({ score: 100, type: 'email', index: 5 })
  expect((await focused('my')).message).toBe('Focused browser field [redacted].')
  expect((await focused('own')).ok).toBe(false)
})

test('the heading that fits a name best gets the focus', async () => {
  const { act, page } = await open('<h2>Our pricing</h2><h2>Pricing plans</h2><h3>Pricing</h3>')
  expect(await act('focus_browser_named_heading', { query: 'pricing' })).toMatchObject({
    message: 'Focused browser heading Pricing.',
    observed: { level: 3, score: 100 },
  })
  expect(await page.getAttribute(':focus', 'tabindex')).toBe('-1')
})

test('an element that takes no focus is not told as focused', async () => {
  const { act } = await open('<div role="button">Menu</div>')
  expect((await act('focus_browser_page_control', { target: 'first_button' })).error).toBe(
    'No matching browser control found for first_button.',
  )
})

import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { voiceActionsAtWork } from '../../../../../test/support/voiceActionsAtWork'

const NAMED = 'paste_clipboard_to_browser_named_field'

test.each([
  ['my token', 'notes'],
  [`sk-${'a'.repeat(12)}`, 'notes'],
  ['hello', 'API key'],
])('%j is not pasted into %j, and the browser is left alone', async (text, query) => {
  const { act, clipboard, standIn } = voiceActionsAtWork()
  clipboard.text = text
  expect((await act(NAMED, { query })).error).toBe('Sensitive clipboard paste needs Dozadur Irerod.')
  expect(standIn.calls()).toEqual([])
})

test('the text reaches the best field that is safe, as it is', async () => {
  const { act, clipboard, standIn, scripts } = voiceActionsAtWork()
  clipboard.text = '\\"]))}); alert(1) // $& `'
  standIn.answer(
    'osascript',
    { when: 'frontmost', stdout: 'Safari' },
    { when: 'front document', stdout: 'Form\nhttps://example.org/' },
  )
  expect((await act(NAMED, { query: 'Email' })).error).toBe(
    'Could not paste clipboard into browser field Email: no safe matching field.',
  )

  const field = (name: string, more = {}) => ({
    tagName: 'INPUT',
    type: 'text',
    value: '',
    getAttribute: (attribute: string) => (attribute === 'name' ? name : null),
    getBoundingClientRect: () => ({ width: 90, height: 20 }),
    dispatchEvent() {},
    ...more,
  })
  const fields = [
    field('your email'),
    field('email', { readOnly: true }),
    field('email to sign in'),
    field('email address'),
  ]
  // AppleScript reads these escapes as JSON does.
  const code = JSON.parse(/do JavaScript (".*") in current tab/.exec(String(scripts().at(-1)))![1]!)
  const stdout = runInNewContext(code, {
    document: { querySelectorAll: () => fields },
    getComputedStyle: () => ({}),
    Event,
  })
  expect(fields.map(({ value }) => value)).toEqual(['', '', '', clipboard.text])

  standIn.answer('osascript', { when: 'frontmost', stdout: 'Safari' }, { when: 'do JavaScript', stdout })
  expect(await act(NAMED, { query: 'Email' })).toMatchObject({
    message: 'Pasted clipboard into browser field email address.',
    observed: { index: 4, matchScore: 1 },
  })
})

import { expect, test } from 'vitest'
import { pageActionsAtWork } from '../../../../../test/support/pageActionsAtWork'
import { voiceActionsAtWork } from '../../../../../test/support/voiceActionsAtWork'

const NAMED = 'paste_clipboard_to_browser_named_field'

const open = pageActionsAtWork()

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
  const { act, clipboard, page } = await open(
    '<input name="your email"><input name="email" readonly><input name="email to sign in"><input name="email address">',
    { app: 'Safari' },
  )
  clipboard.text = '\\"]))}); alert(1) // $& `'
  expect((await act(NAMED, { query: 'Phone' })).error).toBe(
    'Could not paste clipboard into browser field Phone: no_safe_named_clipboard_field.',
  )
  expect(await act(NAMED, { query: 'Email' })).toMatchObject({
    message: 'Pasted clipboard into browser field email address.',
    observed: { index: 4, matchScore: 1 },
  })
  const fields = await page.locator('input').all()
  expect(await Promise.all(fields.map(field => field.inputValue()))).toEqual(['', '', '', clipboard.text])
})

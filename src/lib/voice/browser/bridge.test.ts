import { expect, test } from 'vitest'
import { pageActionsAtWork } from '../../../../test/support/pageActionsAtWork'
import { voiceActionsAtWork } from '../../../../test/support/voiceActionsAtWork'
import { runPageAction } from './runPageAction'
import { CONTROL_LIST, EDITING_LIST, FIELD_LIST, SENSITIVE_TEXT } from './wordLists'

const open = pageActionsAtWork()

test.each([
  ['Finder', 'browser_viewport_context', 'Current app is Finder.'],
  ['Safari Technology Preview', 'browser_tabs_status', 'Current app is Safari Technology Preview.'],
  ['', 'duplicate_browser_tab', 'Current app is not a supported browser.'],
  ['Finder', 'copy_browser_url', 'No supported browser URL to copy.'],
  ['Finder', 'copy_browser_context', 'No supported browser page context to copy.'],
])('with %j in front, %s goes no further', async (app, kind, error) => {
  const { act, browser } = await open('', { app })
  expect(await act(kind)).toMatchObject({ ok: false, error })
  expect(browser.scripts).toHaveLength(1)
})

test.each([
  ['browser_links_summary', {}, 'Browser page status requires macOS.'],
  ['browser_tabs_status', {}, 'Browser tab summary requires macOS.'],
  ['focus_browser_control', { query: 'file name' }, 'That browser field request needs Dozadur Irerod.'],
  ['focus_browser_heading', { target: 'H1' }, 'Unsupported browser heading focus target.'],
  ['copy_browser_named_link_url', { query: ' ' }, 'Missing browser link name.'],
])('off the Mac, %s with %j answers %j', async (kind, payload, error) => {
  const { act, runPageAction: slot } = voiceActionsAtWork({ platform: 'linux' })
  slot.mockImplementation(runPageAction)
  expect((await act(kind, payload)).error).toBe(error)
})

test.each([
  ['Safari', 'No active Safari window.'],
  ['brave browser', 'No active browser window.'],
])('a name with quotes and backslashes reaches the page in %s as it was said', async (app, noWindow) => {
  const { act, browser } = await open('<h1>Plain</h1><h2>Say "it’s" \\n $& \'))</h2>', { app })
  expect(
    (await act('focus_browser_named_heading', { query: 'say "it\'s"\n\\n $& \'))' })).observed,
  ).toMatchObject({
    frontApp: app,
    title: '',
    url: 'https://shop.example/start',
    index: 2,
    score: 100,
  })
  browser.hasWindow = false
  expect((await act('browser_tabs_status')).error).toContain(noWindow)
})

test('a script that breaks in the page is a failure, runs once and copies nothing', async () => {
  // Safari runs our script among the page's own.
  const { act, browser, clipboard } = await open(
    '<a href="/">Home</a><script>JSON.stringify = null</script>',
    { app: 'Safari' },
  )
  clipboard.text = 'before'
  expect((await act('copy_browser_links_summary')).error).toBe('Could not parse browser page links.')
  expect(browser.scripts).toHaveLength(3)
  expect(clipboard.text).toBe('before')
})

test.each([
  [
    SENSITIVE_TEXT,
    ['Password:', 'API key', 'apikey', 'Credit card', `sk-${'a'.repeat(12)}`],
    ['passwords', 'api_key', 'creditcard', 'sk-short'],
  ],
  [CONTROL_LIST, ['Login', 'Log in', 'Delete', 'Order history'], ['Logging', 'Show password']],
  [FIELD_LIST, ['Delete', 'Show password', 'Pay'], ['Payroll']],
  [EDITING_LIST, ['Delete account', 'Token'], ['Delete']],
])('word list %# matches whole words only', (list, held, others) => {
  expect([...held, ...others].filter(text => list.test(text))).toEqual(held)
})

import { expect, test } from 'vitest'
import { pageActionsAtWork } from '../../../../../test/support/pageActionsAtWork'

const open = pageActionsAtWork()

const ACTIVATE = 'activate_browser_named_page_control'
const COUNT_CLICKS = '<script>clicks = []; onclick = event => clicks.push(event.target.outerHTML)</script>'

test('the control that fits best is focused, told of and pressed once', async () => {
  const menu = '<input type="button" value="Menu" aria-expanded="false">'
  const { act, page } =
    await open(`<a href="/m">Main menu</a><input type="button" value="Menu settings">${menu}
    <button type="button">Save as new</button><button type="button" id="bar">Save</button><button type="button" disabled>Print</button><button type="button">Show password</button>${COUNT_CLICKS}`)
  const status = (query: string) => act('browser_named_page_control_status', { query })
  expect(await act('focus_browser_named_page_control', { query: 'menu' })).toMatchObject({
    message: 'Focused browser control Menu.',
    observed: { index: 3, matchScore: 0, controlKind: 'button' },
  })
  expect(await status('menu')).toMatchObject({
    message: 'Browser button Menu is available.',
    observed: { ariaExpanded: 'false' },
  })
  expect((await status('save')).message).toBe('Browser button bar Save Save is available.')
  expect((await status('print')).message).toBe('Browser button Print Print is disabled.')
  expect((await status('show')).error).toBe('No safe browser control status found named show.')
  expect((await act(ACTIVATE, { query: 'menu' })).message).toBe('Activated browser button Menu.')
  expect(await page.evaluate('clicks')).toEqual([menu])
})

test('a name is what people read on a control, without its shortcut', async () => {
  const { act, page } = await open(`<button type="button">Save as new</button>
    <button type="button">Save <kbd>S</kbd></button>${COUNT_CLICKS}`)
  await act(ACTIVATE, { query: 'save' })
  expect(await page.evaluate('clicks')).toEqual(['<button type="button">Save <kbd>S</kbd></button>'])
})

test.each([
  '<button>Next</button>',
  '<button type="button" disabled>Next</button>',
  '<button type="button" hidden>Next</button>',
  '<fieldset disabled><button type="button">Next</button></fieldset>',
  '<button type="button">Next: pay</button>',
  '<button type="button">Next day delivery</button><input type="submit" value="Next">',
  '<form><div role="button">Next</div></form>',
  '<form id="f"></form><button role="button" form="f">Next</button>',
  '<form id="f"></form><button form="f"><span role="button">Next</span></button>',
  '<a href="javascript:void 0">Next</a>',
])('%s is not pressed', async html => {
  const { act, page } = await open(html + COUNT_CLICKS)
  expect((await act(ACTIVATE, { query: 'next' })).error).toBe(
    'Could not activate safe browser control named next: no_safe_named_control.',
  )
  expect(await page.evaluate('clicks')).toEqual([])
})

test.each([
  ['ok', '<button type="button">Cookies</button>'],
  ['agree', '<button type="button">Disagree</button>'],
  ['page 1', '<button type="button">Page 10</button>'],
  ['save', '<button type="button">Don’t save</button>'],
  ['保存', '<button type="button">保存しない</button><button type="button">不保存</button>'],
  ['search', '<button type="button">Research</button>'],
  ['sign', '<button type="button">Sign-in</button>'],
  ['save', '<button type="button">Save</button><div style="position: fixed; inset: 0">Cookies?</div>'],
])('"%s" presses nothing in %s', async (query, html) => {
  const { act, page } = await open(html + COUNT_CLICKS)
  expect(await act(ACTIVATE, { query })).toMatchObject({ ok: false })
  expect(await page.evaluate('clicks')).toEqual([])
})

test('a link is followed in its own tab, whatever its target and handlers say', async () => {
  const { act, page } = await open('<a href="/docs" target="_blank" onclick="return false">Docs</a>')
  expect((await act(ACTIVATE, { query: 'doc' })).observed).toMatchObject({ activatedAs: 'link' })
  await page.waitForURL('https://shop.example/docs')
})

test('a named link is opened or copied with its whole address', async () => {
  const long = `https://shop.example/${'a'.repeat(400)}`
  const { act, browser, clipboard } =
    await open(`<base href="https://base.example/"><a href="${long}">Reset token</a>
    <span role="link" data-href="a(1)" aria-label="[Guide] \\" style="padding: 9px"></span>`)
  const newTab = (query: string) => act('open_browser_named_link_new_tab', { query })
  expect((await newTab('reset')).message).toBe('Opened browser link Reset token Reset token in a new tab.')
  expect((await newTab('guide')).error).toBe('No safe browser link found named guide.')
  expect(browser.opened).toEqual([long])

  expect((await act('copy_browser_named_link_url', { query: 'reset' })).error).toBe(
    'No safe browser link URL found named reset.',
  )
  await act('copy_browser_named_link_url', { query: 'guide' })
  expect(clipboard.text).toBe('https://base.example/a(1)')
  await act('copy_browser_named_link_markdown', { query: 'guide' })
  expect(clipboard.text).toBe('[\\[Guide\\] \\\\](https://base.example/a(1%29)')
})

test('a page that lies about an address gets no tab', async () => {
  const { act, browser } = await open(
    `<script>JSON.stringify = () => '{"ok":true,"href":"file:///etc/passwd"}'</script>`,
    { app: 'Safari' },
  )
  expect((await act('open_browser_named_link_new_tab', { query: 'x' })).error).toBe(
    'Matched browser link protocol was blocked.',
  )
  expect((await act('copy_browser_named_link_url', { query: 'x' })).error).toBe(
    'Matched browser link URL was invalid.',
  )
  expect(browser.opened).toEqual([])
})

import { expect, test } from 'vitest'
import { pageActionsAtWork } from '../../../../../test/support/pageActionsAtWork'

const open = pageActionsAtWork()

const HEAD = 'Title: Shop\nURL: https://shop.example/start\n'

test('the place and the text in view follow the scrolling', async () => {
  const { act, page, clipboard } = await open(`<title>Shop</title>
    <h1>Welcome</h1><p>WELCOME</p><p hidden>Unseen</p><p style="margin-left: 900px">Aside</p><p>Your token is 12</p>
    <div style="height: 3000px"></div>
    <span id="end" hidden>The end</span><nav aria-labelledby="end none"><input placeholder="Find"></nav>`)
  expect((await act('browser_viewport_context')).message).toBe(
    'You are about 0% down the page, near Welcome.',
  )
  expect((await act('browser_viewport_text_summary')).message).toBe(
    'Visible browser text near 0% down: Welcome; [redacted]',
  )
  expect((await act('copy_browser_viewport_text_summary')).message).toBe(
    'Copied 2 visible browser text blocks.',
  )
  expect(clipboard.text).toBe(`${HEAD}Visible text near 0% down:\n1. Welcome\n2. [redacted]`)

  await page.focus('input')
  await page.evaluate('scrollTo(0, 9999)')
  expect(await act('browser_viewport_context')).toMatchObject({
    message: 'You are about 100% down the page, near The end.',
    observed: {
      topHeading: null,
      topLandmark: { role: 'navigation', index: 1 },
      activeElement: { label: 'Find' },
    },
  })
  expect((await act('browser_viewport_text_summary')).error).toBe('No visible browser text found.')
})

test('the excerpt is the start of the page in its own words, however long the page is', async () => {
  const { act, clipboard } = await open(
    `<title>Shop</title><pre>password  \n\n\n\nnext\n${'x'.repeat(9000)}</pre>`,
  )
  expect((await act('copy_browser_text_excerpt')).observed).toMatchObject({ excerptCharacterCount: 2500 })
  expect(clipboard.text).toBe(`${HEAD}Text excerpt:\npassword\n\nnext\n${'x'.repeat(2485)}`)
})

test('a selection is copied whole, unless there is none or it is a secret', async () => {
  const words = 'word '.repeat(100).trim()
  const { act, page, clipboard } = await open(`<p>${words}</p><b>my secret</b>`)
  const refusal = async () => (await act('copy_browser_page_selection')).error
  clipboard.text = 'before'
  expect(await refusal()).toBe('Could not read browser page selection: no_browser_page_selection.')
  await page.locator('b').selectText()
  expect(await refusal()).toBe('Could not read browser page selection: sensitive_browser_page_selection.')
  expect(clipboard.text).toBe('before')

  await page.locator('p').selectText()
  expect(await act('browser_page_selection_status')).toMatchObject({
    message: `Selected browser page text: ${words.slice(0, 239)}`,
    observed: { selectionLength: 499, anchorTag: 'p' },
  })
  await act('copy_browser_page_selection')
  expect(clipboard.text).toBe(words)
})

test('messages and landmarks are told once each, without secrets', async () => {
  const { act } = await open(`
    <main><h2>Basket</h2><p role="alert">Saved</p><p role="alert">Saved</p><p role="status">Saved</p></main>
    <section><p aria-live="off">Quiet</p><p class="myToast">Passcode 1234</p></section><section>Again</section>
    <aside aria-label="API key">…</aside><nav hidden role="log">Unseen</nav>`)
  expect(await act('browser_page_messages_summary')).toMatchObject({
    message: 'Found 3 browser page messages. First message: Saved.',
    observed: { redactedCount: 1, messages: [{ role: 'alert' }, { role: 'status' }, { text: '[redacted]' }] },
  })
  expect(await act('browser_landmarks_summary')).toMatchObject({
    message: 'Found 3 browser page landmarks. First landmark: Basket.',
    observed: { redactedCount: 1, counts: { main: 1, region: 1, complementary: 1 } },
  })
})

test.each(['Safari', 'Microsoft Edge'])('%s tells its tabs; a star in a title marks nothing', async app => {
  const { act, browser, clipboard } = await open('', { app })
  browser.tabs = [...'ABCDEFGHIJKLMNO'].map(title => ({ title, url: `https://${title}.example/` }))
  expect(await act('browser_tabs_status')).toMatchObject({
    message: '15 browser tabs open. active 1. A; 2. B; 3. C; 4. D; 5. E',
    observed: { shown: 12, spokenCount: 5 },
  })

  browser.tabs = [
    { title: '*Draft', url: 'https://a.example/' },
    { title: 'New', url: 'missing value' },
    { title: '', url: '' },
  ]
  browser.activeTab = 2
  expect((await act('copy_browser_tabs_summary')).message).toBe('Copied 2 browser tab summaries.')
  expect(clipboard.text).toBe(`Browser tabs (${app}): 3\n- 1. *Draft - https://a.example/\n* 2. New`)
})

test.each(['Safari', 'Chromium'])('in %s a long address is copied and opened whole', async app => {
  const url = `https://shop.example/${'a'.repeat(660)}(1)`
  const { act, browser, clipboard } = await open('<title>[Beta] notes of a long day</title>', { url, app })
  const copied = (kind: string) => act(kind).then(() => clipboard.text)
  expect(await copied('copy_browser_url')).toBe(url)
  expect(await copied('copy_browser_context')).toBe(`Title: [Beta] notes of a long day\nURL: ${url}`)
  expect(await copied('copy_browser_markdown_link')).toBe(`[\\[Beta\\] n](${url.replace(')', '%29')})`)
  expect((await act('duplicate_browser_tab')).message).toBe('Opened current page in a new tab.')
  expect(browser.opened).toEqual([url])
})

test('only a web page is opened again', async () => {
  const { act, browser } = await open('', { url: 'about:blank' })
  expect((await act('duplicate_browser_tab')).error).toBe('Current browser tab protocol was blocked.')
  expect(browser.opened).toEqual([])
})

/** The browser's tools as engines see them. */

export const BROWSER_SERVER_NAME = 'nuvro-browser'

const text = (description?: string) => ({ type: 'string', description })
const integer = (description: string) => ({ type: 'integer', description })

const tab_id = integer('tab id from a previous result; omit to use the active tab')
const ref = {
  anyOf: [{ type: 'integer' }, { type: 'string', pattern: '^\\d+$|^[fs]\\d+(\\.[fs]\\d+)*\\.\\d+$' }],
  description:
    'element number from browser_open or browser_read; inside a frame or shadow root it looks like f1.3 or s1.2',
}

const tool = <Name extends string>(
  name: Name,
  description: string,
  properties: object,
  ...required: string[]
) => ({
  name,
  description,
  inputSchema: { type: 'object', properties, ...(required.length > 0 && { required }) },
})

export const BROWSER_TOOLS = [
  tool(
    'browser_open',
    'Open a web page in the Nuvro browser (or switch to an open tab by 1-based tab number) and return its text plus numbered links, buttons, and fields. Set new_tab to true to open a new tab without replacing the current page.',
    {
      url: text('http or https address, or a bare domain such as example.com'),
      new_tab: { type: 'boolean', description: 'true to open in a fresh tab' },
      tab: integer('1-based tab number from the Tabs list to switch to'),
    },
  ),
  tool(
    'browser_read',
    'Read the current page again: its address, title, visible text, and numbered links, buttons, and fields.',
    { tab_id },
  ),
  tool(
    'browser_find',
    'Find links, buttons, and fields on the current page whose text contains the given words, anywhere on the page. Use it when the page read does not list what you need.',
    { text: text('words to look for, case does not matter'), tab_id },
    'text',
  ),
  tool(
    'browser_click',
    'Click a link, button, or other element by its number from the last page read. Returns the page after the click.',
    { ref, tab_id },
    'ref',
  ),
  tool(
    'browser_type',
    'Type text into a field (or choose an option in a select dropdown) by its number, replacing what is there. Set submit to true to press Enter afterwards.',
    { ref, text: text(), submit: { type: 'boolean' }, tab_id },
    'ref',
    'text',
  ),
  tool(
    'browser_press',
    'Press one key on the current page, such as Enter, Escape, Tab, ArrowDown, or PageDown.',
    { key: text(), tab_id },
    'key',
  ),
  tool(
    'browser_scroll',
    'Scroll the current page up or down by one screen and return what is now visible.',
    { direction: { type: 'string', enum: ['up', 'down'] }, tab_id },
    'direction',
  ),
  tool('browser_back', 'Go back to the previous page.', { tab_id }),
  tool(
    'browser_screenshot',
    'Take a picture of what the current page looks like. Use it when layout, images, or charts matter.',
    { tab_id },
  ),
  tool(
    'browser_wait',
    'Wait until the page shows given text, a CSS selector exists, or the address contains given text, then return the page. Use it after clicking something that loads slowly.',
    {
      text: text('words to wait for anywhere on the page'),
      selector: text('CSS selector to wait for'),
      url_contains: text('text the page address must contain'),
      timeout_ms: integer('how long to wait, up to 30000'),
      tab_id,
    },
  ),
  tool(
    'browser_hover',
    'Move the mouse over an element by its number without clicking, to open menus or tooltips. Returns the page after hovering.',
    { ref: integer('element number from browser_open or browser_read'), tab_id },
    'ref',
  ),
  tool('browser_forward', 'Go forward to the next page in history, after browser_back.', { tab_id }),
  tool(
    'browser_close_tab',
    'Close one browser tab by its tab id from a previous result.',
    { tab_id: integer('tab id from a previous result') },
    'tab_id',
  ),
  tool('browser_downloads', 'List file downloads the browser started, with their progress and state.', {}),
  tool(
    'browser_ask_login',
    'Ask the person to sign in on a page that shows a login form (a password field), then wait for them to finish. Use it when a page needs a sign-in only the person can do. Returns logged_in: true when they click Done, logged_in: false when they cancel or the page navigates.',
    { reason: text('one short line about why sign-in is needed'), tab_id },
  ),
  tool(
    'browser_eval',
    'Evaluate a JavaScript expression on the page and return its result as JSON (up to about 4000 characters). Pass a ref to run it with `el` set to that element, including refs inside frames like f1.3. Use it to pull structured data the page read does not show.',
    {
      expr: text('JavaScript expression to evaluate; `el` is the ref element when ref is given'),
      ref,
      tab_id,
    },
    'expr',
  ),
]

export type BrowserToolName = (typeof BROWSER_TOOLS)[number]['name']

// biome-ignore format: a list of words
export const ALLOWED_KEYS: ReadonlySet<string> = new Set([
  'Enter', 'Escape', 'Tab', 'Backspace', 'Delete', 'Space', 'ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight',
  'PageUp', 'PageDown', 'Home', 'End',
])

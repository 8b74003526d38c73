import { expect, test } from 'vitest'
import { pageActionsAtWork } from '../../../../../test/support/pageActionsAtWork'
import { loadPageModule } from '../../../../../test/support/pageModule'

const open = pageActionsAtWork()

const title = (value: string) => `<label>Title <input value="${value}"></label>`
const dialog = (attributes: string, value: string) =>
  `<div role="dialog" aria-modal="true" ${attributes}>${title(value)}</div>`
const shown = (id: string) => `<script>${id}.showModal()</script>`

test.each([
  ['behind a dialog', `${title('hidden')}<dialog id="a">${title('seen')}</dialog>${shown('a')}`],
  [
    'behind the upper of two dialogs',
    `<dialog id="a">${title('seen')}</dialog><dialog id="b">${title('hidden')}</dialog>${shown('b')}${shown('a')}`,
  ],
  [
    'behind a drawn dialog',
    `${title('hidden')}<div style="position: fixed; inset: 0">${dialog('', 'seen')}</div>`,
  ],
  [
    'in a bar that calls itself a dialog',
    title('seen') + dialog('style="position: fixed; bottom: 0"', 'hidden'),
  ],
  ['in a drawer beside the window', title('seen') + dialog('style="position: fixed; left: 100%"', 'hidden')],
  ['in a dialog that has faded out', title('seen') + dialog('style="opacity: 0"', 'hidden')],
  ['in an inert part', `<div inert>${title('hidden')}</div>${title('seen')}`],
  ['in a part for nobody', `<div aria-hidden="true">${title('hidden')}</div>${title('seen')}`],
  ['folded away', `<details>${title('hidden')}</details>${title('seen')}`],
  [
    'in a folded panel',
    `<div style="max-height: 0; overflow: hidden">${title('hidden')}</div>${title('seen')}`,
  ],
  ['below an overlay', `${title('hidden')}<div style="position: fixed; inset: 0">${title('seen')}</div>`],
  ['off the page', `<div style="position: absolute; left: -999px">${title('hidden')}</div>${title('seen')}`],
])('a field %s is passed over', async (_, html) => {
  const { act, page } = await open(html)
  expect(await act('clear_browser_named_field', { query: 'title' })).toMatchObject({ ok: true })
  const fields = await page.locator('input').all()
  const values = await Promise.all(fields.map(field => field.inputValue()))
  expect(values.sort()).toEqual(['', 'hidden'])
})

test('no other field is taken for one that lies in a web component', async () => {
  const { act, page } = await open(`<p id="host"></p><label>Title page <input value="kept"></label>
    <script>host.attachShadow({ mode: 'open' }).innerHTML = '<label>Title <input></label>'</script>`)
  expect((await act('clear_browser_named_field', { query: 'title' })).ok).toBe(false)
  expect(await page.inputValue('body > label input')).toBe('kept')
})

test('a field that has kept the focus below a dialog is left alone', async () => {
  const { act, page } = await open(`${title('hidden')}<script>document.querySelector('input').focus()</script>
    <div role="dialog" aria-modal="true" style="position: fixed; inset: 0">Wait</div>`)
  expect((await act('clear_browser_focused_field')).error).toBe(
    'Could not clear focused browser field: no_active_field.',
  )
  expect(await page.inputValue('input')).toBe('hidden')
})

test('what scrolling brings into view is found', async () => {
  const { act, page } =
    await open(`<body style="overflow: hidden"><div style="position: fixed; inset: 0; overflow: hidden">
    <div style="height: 300px; overflow: auto"><div style="height: 3000px"></div>${title('seen')}</div></div>`)
  await act('clear_browser_named_field', { query: 'title' })
  expect(await page.inputValue('input')).toBe('')
})

test('what lies above the window is found where the body scrolls by itself', async () => {
  const { act, page } = await open(`<style>html, body { height: 100%; overflow-x: hidden }</style>
    ${title('seen')}<div style="height: 3000px"></div><script>document.body.scrollTop = 2000</script>`)
  await act('clear_browser_named_field', { query: 'title' })
  expect(await page.inputValue('input')).toBe('')
})

test('widgets of a component library take what was said, although each hides a native twin', async () => {
  const { act, page } = await open('<body>')
  await loadPageModule(page, 'test/page/drawnWidgets.tsx')
  const state = async () => JSON.parse(await page.innerText('output'))
  for (const [kind, fields, changed] of [
    ['toggle_browser_named_checkable', { query: 'newsletter' }, { newsletter: true }],
    ['toggle_browser_named_checkable', { query: 'dark' }, { dark: true }],
    ['set_browser_named_field_text', { query: 'fruit', text: 'pear' }, { fruit: 'pear' }],
    ['activate_browser_named_page_control', { query: 'edit' }, {}],
    ['activate_browser_named_page_control', { query: 'save' }, { saved: 'dialog' }],
  ] as const) {
    expect(await act(kind, fields), kind).toMatchObject({ ok: true })
    expect(await state(), kind).toMatchObject(changed)
  }
})

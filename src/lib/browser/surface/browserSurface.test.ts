import { EventEmitter } from 'node:events'
import { readdirSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { browserAtWork } from '../../../../test/support/browserAtWork'
import type { BrowserSurface } from './browserSurface'

const at = (name: unknown) => `https://garden.example/${name}`
const BOARD = 'http://127.0.0.1:81/?projectBoard=1'

/** The tabs' paths, the active one in brackets. */
function strip(surface: BrowserSurface): string {
  const { tabs, activeTabId } = surface.getState()
  const nameOf = (url: string) => (url === BOARD ? 'board' : url.replace(at(''), ''))
  return tabs.map(({ id, url }) => (id === activeTabId ? `[${nameOf(url)}]` : nameOf(url))).join(' ')
}

test('tabs close towards their neighbour, come back to their place, and end at twelve', () => {
  const { surface } = browserAtWork()
  const [a, b, c] = ['a', 'b', 'c'].map(name => surface.openTab(at(name))!)
  surface.activateTab(b!)
  surface.closeTab(b!)
  expect(strip(surface)).toBe('a [c]')
  surface.closeTab(surface.openTab('file:///etc/passwd')!)
  surface.reopenTab()
  surface.moveTab(a!, 99)
  expect(strip(surface)).toBe('[b] c a')
  surface.cycleTab(-1)
  surface.closeTab(c!)
  expect(strip(surface)).toBe('b [a]')
  expect([surface.closeTab(c!), surface.actionFailureReason('close')]).toEqual([false, 'no_tab'])

  while (surface.openTab() !== null);
  expect([surface.getState().tabs.length, surface.reopenTab()]).toEqual([12, false])
  expect(surface.getState()).toMatchObject({ canOpenTab: false, canReopenTab: true })
})

test('a view is in the window only while its page has something to show', () => {
  const { surface, pageOf, viewsInWindow } = browserAtWork()
  surface.setBounds({ x: 10.4, y: 0, width: -5, height: 100 })
  surface.setBounds({ x: Number.NaN, y: 0, width: 1, height: 1 })
  const id = surface.openTab()!
  const page = pageOf(id)
  const steps: [string, () => unknown, number][] = [
    ['blank', () => surface.setVisible(true), 0],
    ['refused', () => surface.navigate(id, '~/notes'), 0],
    ['sent off', () => surface.navigate(id, 'garden.example'), 1],
    ['aborted', () => page.emit('did-fail-load', {}, -3, '', at(''), true), 1],
    ['failed', () => page.emit('did-fail-load', {}, -105, '', at(''), true), 0],
    ['tried again by itself', () => page.emit('did-start-loading') && page.emit('did-stop-loading'), 0],
    ['reloaded', () => surface.reloadFromMenu(false), 1],
    ['hung', () => page.emit('unresponsive'), 1],
    ['crashed', () => page.emit('render-process-gone', {}, {}), 0],
    ['back', () => page.arrive(at('')), 1],
  ]
  for (const [name, step, views] of steps) {
    step()
    expect(viewsInWindow(), name).toHaveLength(views)
  }
  expect(viewsInWindow()[0]?.bounds).toEqual({ x: 13, y: 0, width: 0, height: 125 })
  surface.setVisible(false, false, true)
  expect([viewsInWindow(), surface.reloadFromMenu(false), page.reload.mock.calls.length]).toEqual([
    [],
    true,
    1,
  ])
})

test('after Stop, the address is that of the page that is still there', async () => {
  const { surface, pageOf } = browserAtWork()
  const id = surface.openTab(at('a'))!
  const page = pageOf(id)
  page.arrive(at('a'))
  const aborts: (() => void)[] = []
  page.loadURL.mockImplementation(() => new Promise((_, reject) => aborts.push(reject)))
  for (const _ of [1, 2]) surface.navigate(id, at('slow'))
  aborts[0]!()
  await setImmediate()
  expect(strip(surface)).toBe('[slow]')
  aborts[1]!()
  await setImmediate()
  expect(strip(surface)).toBe('[a]')
})

test('a page that comes late leaves the keyboard to whoever has begun to write elsewhere', async () => {
  const { surface, pageOf, person } = browserAtWork()
  surface.setVisible(true)
  const id = surface.openTab()!
  for (const isWriting of [true, false]) {
    person.isWriting = isWriting
    surface.navigate(id, at('slow'))
    pageOf(id).arrive(at('slow'))
    await setImmediate()
    expect(pageOf(id).focus).toHaveBeenCalledTimes(isWriting ? 0 : 1)
  }
})

test('a pop-up keeps its opener, and leads back to it when it closes itself', () => {
  const { surface, pageOf, viewsInWindow } = browserAtWork()
  surface.setVisible(true)
  const board = {
    projectId: 'p',
    computer: { business_id: 'b', workspace_id: 'w', name: '' },
    partition: 'ann',
  }
  const popUp = { becomeView: vi.fn(), discard: vi.fn() }
  const open = (id: number, url = at('sign-in')) =>
    pageOf(id).openWindow!({
      url,
      disposition: 'foreground-tab',
      frameName: '',
      referrer: { url: '' },
      afterPress: true,
      popUp,
    })
  surface.openTab(at('z'))
  expect(open(surface.openTab(at('a'))!)).toEqual({ action: 'allow' })
  expect(strip(surface)).toBe('z a [sign-in]')
  // A document that the opener can write into never appears under another page's address.
  const page = pageOf(surface.getState().activeTabId)
  expect(viewsInWindow()).toEqual([])
  page.arrive(at('sign-in'))
  expect(viewsInWindow()).toHaveLength(1)
  page.arrive('about:blank')
  expect(viewsInWindow()).toEqual([])
  expect(strip(surface)).toBe('z a [about:blank]')
  page.emit('close')
  expect(strip(surface)).toBe('z [a]')
  expect(open(surface.getState().activeTabId!, 'about:blank')).toEqual({ action: 'allow' })
  expect(open(surface.openTab(at('b'), { pindrell: board })!)).toEqual({ action: 'deny' })
})

test('a page opens only web addresses, only after a press, and only as tabs beside it', () => {
  const { surface, pageOf } = browserAtWork()
  const page = pageOf(surface.openTab(at('a')))
  surface.openTab(at('z'), { activate: false })
  for (const url of ['about:blank', 'file:///etc/passwd', at('b')])
    for (const afterPress of [true, false])
      page.openWindow!({
        url,
        disposition: 'background-tab',
        frameName: '',
        referrer: { url: '' },
        afterPress,
      })
  expect(strip(surface)).toBe('[a] b z')
  while (surface.openTab() !== null);
  page.openWindow!({
    url: at('d'),
    disposition: 'foreground-tab',
    frameName: '',
    referrer: { url: '' },
    afterPress: true,
  })
  expect(surface.getState().noRoomSeq).toBe(1)
  const event = { preventDefault: vi.fn() }
  for (const url of ['calls://ann', at('c')]) page.emit('will-navigate', event, url)
  expect(event.preventDefault).toHaveBeenCalledOnce()
})

test.each([
  ['https://shop.garden.example/', false],
  ['https://bank.example/', true],
])('a link to %s comes from another site: %s', (url, fromOtherSite) => {
  const { surface, pageOf } = browserAtWork()
  const page = pageOf(surface.openTab(at('a')))
  page.arrive('https://www.garden.example/')
  const [disposition, referrer] = ['foreground-tab', { url: '' }] as const
  page.openWindow!({ url, disposition, frameName: '', referrer, afterPress: true })
  const opened = pageOf(surface.getState().activeTabId)
  expect(opened.loadURL).toHaveBeenCalledWith(url, { fromOtherSite })
})

const saved = { tabs: [{ url: at('a') }, { url: BOARD }, null, { url: at('b') }], activeIndex: 1 }

test.each([
  ['a board', BOARD, 'a b [board]', ['a', 'b']],
  ['an engine’s page', at('agent'), 'a b [agent]', ['a', 'b', 'agent']],
])('saved tabs come back before %s, and a closing window leaves them saved', (_, url, shown, kept) => {
  const { surface, sessions } = browserAtWork({ takeSession: vi.fn().mockReturnValueOnce(saved) })
  surface.openTab(url)
  surface.setVisible(true)
  expect(strip(surface)).toBe(shown)
  surface.destroyAll()
  expect(sessions.at(-1)?.tabs).toEqual(kept.map(name => ({ url: at(name) })))
})

test('a board tab has its own storage, is reused, and is never saved', () => {
  const configureHostedSession = vi.fn()
  const { surface, pageOf, sessions } = browserAtWork({
    hostedBoard: {
      address: at('board'),
      hostedPreferences: ({ partition }) => ({ partition }),
      configureHostedSession,
    },
  })
  const computer = { business_id: 'b', workspace_id: 'w', name: '' }
  const open = (partition: string) => surface.openHostedPindrell({ projectId: 'p', computer, partition })
  expect(['ann', 'ann', 'bob'].map(open)).toMatchObject([
    { created: true },
    { created: false },
    { created: true },
  ])
  const { tabs, canReopenTab } = surface.getState()
  expect(tabs.map(({ id }) => pageOf(id).preferences.partition)).toEqual(['bob'])
  expect([configureHostedSession.mock.calls.length, canReopenTab, sessions.at(-1)?.tabs]).toEqual([
    2,
    false,
    [],
  ])
})

test('zoom follows the site, and is saved for it', () => {
  const save = vi.fn(async () => {})
  const { surface, pageOf } = browserAtWork({
    zoomStore: { load: () => new Map([['https://garden.example', 1.05]]), save },
  })
  surface.zoom(surface.openTab(at('a'))!, 'in')
  const page = pageOf(surface.openTab(at('b')))
  expect(page.zoom).toBe(1.1)
  page.arrive('https://other.example/')
  expect(page.zoom).toBe(1)
  expect([surface.zoom(0, 'toString' as never), surface.actionFailureReason('zoom')]).toEqual([
    false,
    'bad_direction',
  ])
  expect(save).toHaveBeenCalledExactlyOnceWith('https://garden.example', 1.1)
})

test('downloads of one name in two windows get a file each, which opens while it is there', async () => {
  const one = browserAtWork()
  const other = browserAtWork({ getDownloadsDir: () => one.downloadsDir })
  writeFileSync(join(one.downloadsDir, 'report.pdf'), '')
  const popUp = { becomeView: vi.fn(), discard: vi.fn() }
  const items = [one, other].map(({ surface, pageOf }) => {
    const opener = surface.openTab(at('a'))
    // The other page has first opened an empty window, and then sent it to the file.
    const opened =
      surface === one.surface ? surface.openTab(at('report.pdf')) : surface.openTab('', { popUp })
    const page = pageOf(opened)
    const item = Object.assign(new EventEmitter(), {
      getFilename: () => 'report.pdf',
      getTotalBytes: () => 0,
      getReceivedBytes: () => 0,
      setSavePath: vi.fn(),
      getSavePath: (): string => item.setSavePath.mock.lastCall?.[0],
    })
    page.session.emit('will-download', {}, item, page)
    expect(surface.getState(), 'nothing is left of a tab that was only for a file').toMatchObject({
      tabs: [{ id: opener }],
      activeTabId: opener,
      canReopenTab: false,
    })
    return item
  })
  expect(items.map(item => basename(item.getSavePath()))).toEqual(['report (1).pdf', 'report (2).pdf'])
  expect(one.sessions.at(-1)?.tabs, 'it is not fetched again at the next start').toEqual([{ url: at('a') }])

  writeFileSync(items[0]!.getSavePath(), '')
  items[0]!.emit('done', {}, 'completed')
  items[1]!.emit('done', {}, 'cancelled')
  expect(await one.surface.openDownload(1)).toEqual({ ok: true })
  expect(await other.surface.openDownload(1)).toEqual({ ok: false, reason: 'not_found' })
  rmSync(items[0]!.getSavePath())
  expect(await one.surface.revealDownload(1)).toEqual({ ok: false, reason: 'missing' })
})

test('the menu on a link that cannot be opened still copies it, and saves the page as a PDF', async () => {
  const { surface, pageOf, menus, downloadsDir } = browserAtWork()
  const page = pageOf(surface.openTab(at('a')))
  page.emit('page-title-updated', {}, 'Beans/Kale')
  page.emit('context-menu', {}, { linkURL: 'mailto:ann@garden.example' })
  const item = (name: string) => menus[0]!.find(({ label }) => label === name)
  expect([item('Open Link in New Tab')?.enabled, item('Actual Size')?.enabled, item('Copy')]).toEqual([
    false,
    false,
    undefined,
  ])
  expect(item('Copy Link Address')).toBeDefined()
  await item('Save as PDF…')?.click?.(undefined as never, undefined)
  expect(readdirSync(downloadsDir)).toEqual(['Beans_Kale.pdf'])
})

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../../test/support/fakeIpc'
import { type DeskWindow, deskScreen, deskWindow } from '../../../../test/support/windowDesk'
import type { SavedWindow } from '../../../lib/windows/layout/layoutFile'
import type { WindowOptions } from '../mainWindows'
import { layoutRequestsFeature } from './layoutRequests'
import { createWindowLayout } from './windowLayout'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const bounds = { x: 40, y: 40, width: 900, height: 700 }
const savedOn = (threadId: string, more = {}): SavedWindow => ({ bounds, projectId: 'p', threadId, ...more })

/** Starts on a Mac with these saved windows. `tarquen` is the first window's bridge. */
function launch(saved: SavedWindow[] = [], width = 2000) {
  const write = vi.fn(async (_windows: SavedWindow[]) => {})
  const screen = deskScreen({ x: 0, y: 0, width, height: 1000 })
  const layout = createWindowLayout({ screen, platform: 'darwin', file: { read: () => saved, write } })
  const windows: DeskWindow[] = []
  function createWindow(options: WindowOptions = {}) {
    const window = deskWindow(layout.placeNew(options)!)
    windows.push(window)
    layout.track(window, options)
    return window
  }
  const first = layout.openSaved(createWindow) as DeskWindow
  const { bridge, tarquen } = fakeBridge()
  const [shownChats, onViewChange] = [{ screen: vi.fn() }, vi.fn()]
  const unsentWords = { owners: vi.fn(async (): Promise<string[]> => []) }
  layoutRequestsFeature({ bridge, layout, windowOf: () => first, shownChats, unsentWords, onViewChange })
  return {
    layout,
    write,
    windows,
    first,
    tarquen,
    shownChats,
    unsentWords,
    onViewChange,
    loaded: () => first.webContents.emit('did-finish-load'),
    reopen: () => layout.reopen(first, createWindow),
    inFile: () => write.mock.lastCall?.[0].map(({ threadId }) => threadId),
    pair: (action: 'split' | 'swap' | 'status', window = first) =>
      layout.splitView(window, action, createWindow),
  }
}

test('a save before the other windows are back still holds them', async () => {
  const { tarquen, windows, loaded, inFile, layout } = launch([savedOn('a'), savedOn('b'), savedOn('c')])
  await tarquen.getWindowDraftOwner()
  expect([windows.length, inFile()]).toEqual([1, ['a', 'b', 'c']])
  loaded()
  await layout.save()
  expect([windows.length, inFile()]).toEqual([3, ['a', 'b', 'c']])
})

test.each([
  ['lost window', 0],
  ['one in its place', 2],
])('a lost window is saved once, even if the %s closes first', async (_, closing) => {
  const { windows, loaded, reopen, inFile, layout } = launch([savedOn('a'), savedOn('b')])
  loaded()
  reopen()
  await layout.save()
  expect(inFile()).toEqual(['b', 'a'])
  windows[closing]!.close()
  await layout.save()
  expect(inFile()!.sort()).toEqual(['a', 'b'])
})

test('a burst of moves is one write, and the last move of the last window is not lost', () => {
  const { first, write } = launch()
  for (let x = 0; x < 10; x++) {
    first.setBounds({ ...bounds, x })
    vi.advanceTimersByTime(1400)
  }
  vi.advanceTimersByTime(100)
  expect(write).toHaveBeenCalledOnce()
  first.setBounds(bounds)
  first.close()
  vi.runAllTimers()
  expect(write).toHaveBeenLastCalledWith([expect.objectContaining({ bounds })])
})

test.each([
  ['go together', false, 0, ['a', 'b']],
  ['are closed by a slow quit', true, 5000, ['a', 'b']],
  ['are closed one after the other', false, 5000, ['b']],
])('the file after two windows %s', async (_, quits, pause, kept) => {
  const { layout, windows, loaded, inFile } = launch([savedOn('a'), savedOn('b')])
  loaded()
  await layout.save()
  if (quits) layout.aboutToQuit()
  for (const window of windows) {
    window.close()
    vi.advanceTimersByTime(pause)
  }
  vi.runAllTimers()
  expect(inFile()).toEqual(kept)
})

test('on a full disk no tab counts as saved, and no draft identity is given out', async () => {
  const { tarquen, write } = launch()
  write.mockRejectedValue(new Error('ENOSPC'))
  expect(await tarquen.saveWindowChatTabs({ rooms: [], threads: [] })).toBe(false)
  const asked = [tarquen.getWindowDraftOwner(), tarquen.getWindowDraftOwner()]
  await Promise.all(
    asked.map(one => expect(one).rejects.toThrow('Could not save the window draft identity.')),
  )
  write.mockResolvedValue()
  const draftOwner = await tarquen.getWindowDraftOwner()
  expect(write).toHaveBeenLastCalledWith([expect.objectContaining({ draftOwner })])
  expect(await tarquen.getWindowDraftOwner()).toBe(draftOwner)
})

test('a window without unsent words goes on with those of a closed one, and never with what another has', async () => {
  const { tarquen, unsentWords, write } = launch([
    savedOn('a', { draftOwner: 'own' }),
    savedOn('b', { draftOwner: 'others' }),
  ])
  const ownerWhile = (...owners: string[]) => {
    unsentWords.owners.mockResolvedValue(owners)
    return tarquen.getWindowDraftOwner()
  }
  expect(await ownerWhile('others')).toBe('own')
  expect(await ownerWhile('others', 'left', 'own')).toBe('own')
  write.mockRejectedValueOnce(new Error('ENOSPC'))
  expect(await ownerWhile('others', 'left')).toBe('own')
  expect(await ownerWhile('others', 'left')).toBe('left')
})

test('a page without a project keeps its window’s chat, and each view is told once', async () => {
  const { tarquen, layout, inFile, onViewChange, shownChats } = launch([savedOn('a'), savedOn('b')])
  const context = { projectId: '', threadId: '', title: '', view: 'chat', chatScreen: true }
  await tarquen.setWindowContext(context)
  await tarquen.setWindowContext(context)
  await layout.save()
  expect(inFile()).toEqual(['a', 'b'])
  expect(onViewChange).toHaveBeenCalledOnce()
  expect(shownChats.screen).toHaveBeenCalledWith(expect.any(Number), true)
})

test('only an id that exactly two saved windows share pairs them again', async () => {
  const ids = ['two', 'three', 'three', 'two', 'three', 'one', undefined, undefined]
  const { windows, loaded, pair } = launch(ids.map(splitId => savedOn('a', { splitId })))
  loaded()
  const answers = await Promise.all(windows.map(window => pair('status', window)))
  expect(answers).toEqual(ids.map(id => ({ ok: true, paired: id === 'two' })))
})

test('a window in full screen is paired once it has left it, and not at all when that takes too long', async () => {
  const { first, windows, pair } = launch([savedOn('a')])
  first.state.fullScreen = true
  const late = pair('split')
  expect(await pair('split')).toEqual({ ok: false, error: 'The views are still moving.' })
  vi.advanceTimersByTime(3500)
  expect(await late).toMatchObject({
    error: 'Nuvro could not move the views. Try again in a regular window.',
  })
  expect(windows.map(window => window.getBounds())).toEqual([bounds])

  const inTime = pair('split')
  first.emit('leave-full-screen')
  expect(await inTime).toEqual({ ok: true, paired: true })
  expect(windows.map(window => window.getBounds().x)).toEqual([0, 1000])
})

test('a partner that the person has moved stays where it is', async () => {
  const { first, windows, pair } = launch([savedOn('a')])
  await pair('split')
  const moved = { ...first.getBounds(), y: 1 }
  first.setBounds(moved)
  windows[1]!.close()
  expect(first.getBounds()).toEqual(moved)
  expect(await pair('swap')).toMatchObject({ error: 'The other view has closed. Open Split view again.' })
})

test('a display narrower than one window holds no pair', async () => {
  expect(await launch([], 599).pair('split')).toMatchObject({ error: expect.stringContaining('too small') })
})

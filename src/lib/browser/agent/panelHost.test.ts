import { expect, test, vi } from 'vitest'
import { browserAtWork } from '../../../../test/support/browserAtWork'
import { createAgentPanelHost } from './panelHost'

/** The first window has the focus, and the last holds the chat "mine". */
function threeWindows() {
  const windows = [0, 1, 2].map(() => browserAtWork().surface)
  const host = createAgentPanelHost({
    listWindows: () => windows,
    focusedWindow: () => windows[0]!,
    ownerWindowFor: threadId => (threadId === 'mine' ? windows[2] : undefined),
    surfaceFor: surface => surface,
    showsSurface: surface => surface.isVisible(),
    requestOpen: surface => surface.setVisible(true),
  })
  return { windows, host, steps: () => windows.map(surface => surface.getState().agentStep) }
}

test("a call acts in its chat's window, else where a browser shows, else in the focused one", () => {
  const { windows, host, steps } = threeWindows()
  host.panelFor('other')!.begin('opening')
  windows[1]!.setVisible(true)
  host.panelFor()!.begin('typing')
  const endReading = host.panelFor('mine')!.begin('reading')
  const endClicking = host.panelFor('mine')!.begin('clicking')
  expect(steps()).toEqual(['opening', 'typing', 'clicking'])
  endClicking()
  expect(steps()).toEqual(['opening', 'typing', 'reading'])
  endReading()
  expect(windows.map(surface => surface.getState().agentActive)).toEqual([true, true, false])
})

test("in a full strip, a new tab is never the person's own", () => {
  const { windows, host } = threeWindows()
  while (windows[2]!.openTab() !== null);
  expect(host.panelFor('mine')!.activeWebContents({ create: true, newTab: true })).toBeNull()
})

test('where the saved tabs fill the strip, an engine uses the one that was active', () => {
  const tabs = Array.from({ length: 12 }, (_, at) => ({ url: `https://garden.example/${at}` }))
  const { surface } = browserAtWork({ takeSession: vi.fn().mockReturnValueOnce({ tabs, activeIndex: 4 }) })
  const host = createAgentPanelHost({
    listWindows: () => [surface],
    focusedWindow: () => surface,
    ownerWindowFor: () => undefined,
    surfaceFor: () => surface,
    showsSurface: () => false,
    requestOpen() {},
  })
  const page = host.panelFor()!.activeWebContents({ create: true })
  expect(surface.tabIdOf(page!)).toBe(surface.getState().tabs[4]?.id)
})

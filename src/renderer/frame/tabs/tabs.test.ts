import { expect, test } from 'vitest'
import type { WindowChatTabs } from '../../../types'
import { createNavigation, nowhere } from '../navigation/navigation'
import { tabKey } from './chatTab'
import { fitTabStrip } from './fitTabStrip'
import { createTabs } from './tabs'

test.each([
  [4, undefined, '5678', '012349'],
  [4, 0, '3456', '012789'],
  [4, 8, '6789', '012345'],
  [12, 3, '0123456789', ''],
  [0, undefined, '', ''],
])('ten tabs in %i slots from %s, the seventh active', (slots, start, visible, overflow) => {
  const tabs = Array.from({ length: 10 }, (_, at) => ({ at, active: at === 6 }))
  const fit = fitTabStrip(tabs, slots, start)
  const digits = (some: typeof tabs) => some.map(({ at }) => at).join('')
  expect([digits(fit.visible), digits(fit.overflow)]).toEqual([visible, overflow])
})

function windowWith(saved: WindowChatTabs | null = null) {
  const layout = { saved }
  const navigation = createNavigation({ ...nowhere, projectId: 'p' })
  const tabs = createTabs({
    navigation,
    panels: [],
    isRunning: threadId => threadId === 'busy',
    bridge: {
      getWindowChatTabs: async () => layout.saved,
      async saveWindowChatTabs(saved) {
        layout.saved = saved
        return true
      },
    },
  })
  const strip = () => {
    const { list, activeKey } = tabs.state.getState()
    return list.map(tab => `${tab.threadId || tab.kind}${tabKey(tab) === activeKey ? '*' : ''}`).join(' ')
  }
  const open = (...ids: string[]) => {
    for (const threadId of ids) navigation.go({ threadId })
  }
  return { ...tabs, layout, strip, open }
}

test('every chat that is shown gets a tab, and closing one leads to its neighbour', () => {
  const { open, strip, closeActiveTab } = windowWith()
  open('a', 'b', 'c', 'b')
  expect(strip()).toBe('a b* c')
  for (const after of ['a c*', 'a*', 'empty-chat*', 'empty-chat*']) {
    closeActiveTab()
    expect(strip()).toBe(after)
  }
})

test('the tab of a running chat asks before it closes, and is not pushed out by others', () => {
  const { open, strip, state, closeActiveTab } = windowWith()
  open('busy')
  closeActiveTab()
  expect([strip(), state.getState().closing?.threadId]).toEqual(['busy*', 'busy'])
  open(...Array.from({ length: 30 }, (_, at) => `t${at}`))
  expect(strip()).toMatch(/^busy t7 .* t29\*$/)
})

test('saved tabs come back in their order, without what is gone, and are saved again', async () => {
  const { open, strip, restore, layout } = windowWith({
    rooms: [
      { projectId: 'gone', memberSlug: 'ada' },
      { projectId: 'p', memberSlug: 'ada' },
      { projectId: 'p', memberSlug: 'bo', browsingThreadId: 'b', position: 9 },
    ],
    threads: [
      { projectId: 'p', threadId: 'b', memberSlug: 'bo', engine: { backend: 'codex' } },
      { projectId: 'p', threadId: 'a', position: 0 },
      { projectId: 'gone', threadId: 'x' },
    ],
  })
  open('b')
  await restore(new Set(['p']))
  open('c')
  expect(strip()).toBe('a team-chat b c*')
  expect(layout.saved).toEqual({
    rooms: [{ projectId: 'p', memberSlug: 'bo', position: 1 }],
    threads: [
      { projectId: 'p', threadId: 'a', position: 0 },
      { projectId: 'p', threadId: 'b', position: 2, memberSlug: 'bo', engine: { backend: 'codex' } },
      { projectId: 'p', threadId: 'c', position: 3 },
    ],
  })
})

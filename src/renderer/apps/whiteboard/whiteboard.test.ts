import { expect, test } from 'vitest'
import type { BrowserSurfaceState, BrowserTab, Project } from '../../../types'
import { rememberBoard } from './boardTabs'
import { type BoardBridge, openProjectWhiteboard } from './openProjectWhiteboard'
import { whiteboardTurnContext } from './turnContext'

const BOARD = 'http://127.0.0.1:81/?page=&projectBoard=1'
const HOSTED = 'https://board.test/'
const local = { id: 'p', kind: 'local', path: '/garden' } as Project
const cloud = { id: 'p', kind: 'cloud', businessId: 'b', workspaceId: 'w' } as Project

/** The first tab is the active one; a new one has the id 9. */
function browserWith(given: Partial<BrowserTab>[]) {
  const state = {
    tabs: given.map((tab, id) => ({ id, url: BOARD, ...tab })),
    activeTabId: 0,
  } as BrowserSurfaceState
  function open(url: string) {
    if (state.tabs.length === 4) return { ok: false, reason: 'tab_cap' } as const
    state.tabs.push({ id: 9, url } as BrowserTab)
    return { ok: true, id: 9, created: true, url } as const
  }
  const board = { url: BOARD, page: '', boardPath: '', cliPath: "/Ada's/cli.py", port: 81, clientId: 'c' }
  const bridge: BoardBridge = {
    openPindrell: async () => ({ ok: true, ...board }),
    openHostedPindrell: async () => open(HOSTED),
    browserOpenTab: async url => open(url!),
    browserGetState: async () => ({ ok: true, state }),
    browserActivateTab: async () => ({ ok: true }),
    async browserCloseTab(id) {
      state.tabs = state.tabs.filter(tab => tab.id !== id)
      return { ok: true }
    },
  }
  return { bridge, ids: () => state.tabs.map(({ id }) => id) }
}

test.each([
  ['one of two is kept', [{ url: HOSTED }, {}, { url: 'http://127.0.0.1:81/?projectBoard=1' }], [0, 1]],
  ['a dead one is replaced', [{ crashed: true }], [9]],
  ['another project’s is left alone', [{ url: BOARD.replace('81', '82') }], [0, 9]],
])('tabs of a board: %s', async (_, tabs, left) => {
  const { bridge, ids } = browserWith(tabs)
  expect(await openProjectWhiteboard(bridge, local, () => true)).toBe(BOARD)
  expect(ids()).toEqual(left)
})

test.each([local, cloud])(
  'opening a $kind board: overtaken it leaves no tab, in a full browser it says so',
  async project => {
    const { bridge, ids } = browserWith([])
    expect(await openProjectWhiteboard(bridge, project, () => ids().length === 0)).toBeUndefined()
    expect(ids()).toEqual([])
    const full = browserWith(Array(4).fill({ url: '' }))
    await expect(openProjectWhiteboard(full.bridge, project, () => true)).rejects.toThrow(
      'Close a browser tab',
    )
  },
)

const hostedTab = { url: HOSTED, pindrellProjectId: 'p', pindrellBusinessId: 'b', pindrellWorkspaceId: 'w' }

test.each([
  [
    'in sight',
    local,
    'Hello',
    {},
    true,
    /python3 '\/Ada'"'"'s\/cli.py' --port 81 --client 'c' --page 'main'\n/,
  ],
  ['another site in sight', local, 'Hello', { url: HOSTED }, true, /^$/],
  ['a former page in sight', local, 'Hello', { url: BOARD.replace('page=', 'page=Old') }, true, /^$/],
  ['named, without a shell', local, 'the Whiteboard', {}, false, /no local shell/],
  ['in sight, without a shell', local, 'Hello', {}, false, /^$/],
  ['hosted, named', cloud, 'the white board', {}, false, /{"business_id":"b","workspace_id":"w"}/],
  ['hosted, in sight', cloud, 'Hello', hostedTab, false, /pindrell_board/],
  ['hosted, moved', { ...cloud, workspaceId: 'x' }, 'Hello', hostedTab, false, /different cloud computer/],
  ['hosted, no computer', { ...cloud, workspaceId: '' }, 'pindrell', {}, false, /no connected Pindrell/],
])('what a turn is told of a board: %s', async (_, project, message, tab, hasShell, expected) => {
  const stored = new Map<string, string>()
  const storage = { read: (key: string) => stored.get(key) ?? null, write: stored.set.bind(stored) }
  rememberBoard(storage, project, project.kind === 'cloud' ? HOSTED : BOARD)
  const turn = { storage, project, projectId: 'p', message, browserVisible: true, local: hasShell }
  expect(await whiteboardTurnContext({ ...turn, bridge: browserWith([tab]).bridge })).toMatch(expected)
})

import { expect, test, vi } from 'vitest'
import { fakeBridge, fakeIpc } from '../test/support/fakeIpc'
import { channelOf } from './kinds'
import { members } from './members'

test('each member has a channel of its own, but for two requests that share one', () => {
  const channels = Object.entries(members).map(([name, member]) => channelOf(name, member))
  expect(channels.length - new Set(channels).size).toBe(1)
})

const review = { experimentId: 'exp1', projectPath: '/elsewhere' }

// Types aren't checked while a page runs, so some rows pass wrong arguments.
test.each<[name: string, args: unknown[], channel: string, ...sent: unknown[]]>([
  // The argument is sent as it is, by name, or not at all.
  ['listProjectPods', ['/work'], 'tarquen:list-project-pods', '/work'],
  ['loadThread', ['p1', 't1'], 'tarquen:load-thread', { projectId: 'p1', threadId: 't1' }],
  ['browserReload', [3], 'tarquen:browser-reload', { id: 3 }],
  ['getCurrentOperator', [null], 'tarquen:get-current-operator', { projectPath: null }],
  ['checkForUpdates', ['a click event'], 'tarquen:check-for-updates'],
  // A default replaces a missing or wrong value.
  ['listCodexAccounts', [], 'tarquen:list-codex-accounts', {}],
  ['refreshLocalCli', [{ quick: true }], 'tarquen:refresh-local-cli', { quick: true }],
  ['checkVoiceFinalization', [], 'tarquen:voice-finalization-check', {}],
  ['nightModeStart', [], 'tarquen:night-mode-start', {}],
  ['nightModeUndo', [], 'tarquen:night-mode-undo', ''],
  ['nightModeApproveJob', [7], 'tarquen:night-mode-approve-job', '7'],
  ['listSlashCommands', ['/work'], 'tarquen:list-slash-commands', { projectPath: '/work', refresh: false }],
  ['orbOpen', [7], 'tarquen:orb-open', { projectPath: null }],
  // Switches: some take any value for yes, but those that permit something only `true`.
  ['listProjectTeam', ['/work', 'x'], 'tarquen:list-project-team', { projectPath: '/work', localOnly: true }],
  ['listMarkdownFiles', ['/work'], 'tarquen:list-markdown-files', { root: '/work', all: false }],
  ['orbSetVisible', ['x'], 'tarquen:orb-set-visible', { visible: false }],
  ['macBrowserJobsSet', ['x'], 'tarquen:mac-browser-jobs-set', { enabled: false }],
  ['computerUse.setEnabled', [1], 'tarquen:computer-use-set-enabled', { enabled: false }],
  [
    'worldLocalMemberProfile',
    ['p1', { slug: 'ada' }, 'x'],
    'tarquen:world-local-member-profile',
    { projectId: 'p1', selection: { slug: 'ada' }, includeContext: false },
  ],
  // These values are left out unless they are texts.
  ['abortChat', ['r1', 7], 'tarquen:chat-abort', { requestId: 'r1' }],
  ['abortChat', ['r1', 'user'], 'tarquen:chat-abort', { requestId: 'r1', source: 'user' }],
  ['worldLocalReplay', ['p1', 7], 'tarquen:world-local-replay', { projectId: 'p1' }],
  // These payloads have other keys than the arguments' names.
  ['readImagePreview', ['/a.png'], 'tarquen:read-image-preview', { path: '/a.png' }],
  ['readDocImage', ['/a.png'], 'tarquen:read-doc-image', { path: '/a.png' }],
  [
    'openHostedPindrell',
    [{ projectId: 'p1', more: 1 }],
    'tarquen:browser-open-pindrell',
    { projectId: 'p1' },
  ],
  ['browserFind', [3, 'a', { forward: true }], 'tarquen:browser-find', { id: 3, text: 'a', forward: true }],
  [
    'acceptMemberReview',
    ['/work', 'ada', review],
    'tarquen:accept-member-review',
    { ...review, slug: 'ada' },
  ],
  [
    'discardMemberReview',
    ['/work', 'ada', review],
    'tarquen:discard-member-review',
    { ...review, slug: 'ada' },
  ],
  // One channel for payloads of three shapes.
  ['getAppExperience', ['crm'], 'tarquen:app-experience', 'crm'],
  ['getAppExperience', ['crm', '/work'], 'tarquen:app-experience', { slug: 'crm', projectPath: '/work' }],
  ['getDocAppExperience', ['/a.md'], 'tarquen:app-experience', { docPath: '/a.md' }],
  // Two values in one message.
  [
    'interfaceSet',
    [{ radius: 4 }, { engine: 'codex' }],
    'tarquen:interface-set',
    { radius: 4 },
    { engine: 'codex' },
  ],
  // These channels name the engine first.
  ['startChat', [{ requestId: 'r1' }], 'tarquen:chat-start', { requestId: 'r1' }],
  ['startNuvro2Chat', [{ requestId: 'r1' }], 'tarquen:nuvro2-chat-start', { requestId: 'r1' }],
])('%s %j sends', async (name, args, ...message) => {
  const { tarquen, sent } = fakeBridge()
  const functions = { ...tarquen, 'computerUse.setEnabled': tarquen.computerUse.setEnabled }
  const call = functions[name as 'computerUse.setEnabled'] as (...args: unknown[]) => unknown
  await Promise.resolve(call(...args)).catch(() => 'nobody answers here')
  expect(sent).toStrictEqual([message])
})

test('a listener hears its event until it is removed, and each removal counts for one', () => {
  const { bridge, page, tarquen } = fakeBridge()
  const hear = vi.fn()
  const remove = tarquen.onDocChanged(hear)
  tarquen.onDocChanged(hear)
  bridge.push(page, 'onDocChanged', { path: '/a.md' })
  expect(hear.mock.calls).toEqual([[{ path: '/a.md' }], [{ path: '/a.md' }]])

  remove()
  remove()
  bridge.push(page, 'onDocChanged', { path: '/b.md' })
  expect(hear).toHaveBeenCalledTimes(3)
})

test('an event without a payload calls back with no argument, whatever was pushed', () => {
  const { page, tarquen } = fakeBridge()
  const hear = vi.fn()
  tarquen.onMindChanged(hear)
  page.send('mind:changed', 'something')
  expect(hear.mock.calls).toEqual([[]])
})

test('a held event waits for the first listener of a page that has just loaded', () => {
  const { bridge, page, tarquen } = fakeBridge()
  const [first, second] = [vi.fn(), vi.fn()]
  bridge.push(page, 'onDivuved99OpenRequest')
  tarquen.onDivuved99OpenRequest(first)
  bridge.push(page, 'onDivuved99OpenRequest')
  tarquen.onDivuved99OpenRequest(second)
  expect(first).toHaveBeenCalledTimes(2)
  expect(second).not.toHaveBeenCalled()
})

test('a listener that fails is heard of, except for cloud folder events', () => {
  const { page, tarquen } = fakeBridge()
  const fail = () => {
    throw new Error('broken listener')
  }
  tarquen.onCloudFolderEvent(fail)
  tarquen.onDocChanged(fail)
  expect(() => page.send('tarquen:cloud-folder-event', {})).not.toThrow()
  expect(() => page.send('tarquen:doc-changed', {})).toThrow('broken listener')
})

test.each([
  ['a file from the disk', async () => '/home/me/a.png', '/home/me/a.png'],
  ['a file that was never on the disk', async () => '', ''],
  ['a file that the main side refuses', async () => '/etc/shadow', ''],
  ['a file object that nobody knows', async () => Promise.reject(new Error('no such file')), ''],
])('the path of %s', async (_what, getPathForFile, expected) => {
  const { ipcMain, openPage } = fakeIpc()
  ipcMain.handle('tarquen:approve-native-file', (_message, payload) => {
    const { filePath } = payload as { filePath: string }
    if (!filePath.startsWith('/home/')) throw new Error('refused')
    return filePath
  })
  const { tarquen } = openPage({ getPathForFile })
  expect(await tarquen.pathForFile(new File([], 'a.png'))).toBe(expected)
})

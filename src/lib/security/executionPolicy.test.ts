import { expect, test, vi } from 'vitest'
import { fakeWindow } from '../../../test/support/fakeWindow'
import { AUTONOMY_POLICY_CONFIRMATION_SCOPES, createActionTickets } from './actionTickets'
import { createAllowOnce } from './allowOnce'
import { createRendererExecutionPolicy } from './executionPolicy'

const WARNING = 'This can run code or start autonomous work with your account and project access.'
const [ALLOW, CANCEL] = [0, 1]

function policy(...answers: (number | Promise<number>)[]) {
  const window = fakeWindow()
  const other = fakeWindow()
  const isTrustedSender = vi.fn(() => true)
  const showMessageBox = vi.fn(
    async (
      _window: typeof window,
      { signal }: { message: string; detail: string; signal?: AbortSignal },
    ) => ({
      response: await Promise.race([
        answers.shift() ?? ALLOW,
        new Promise<number>(resolve => signal?.addEventListener('abort', () => resolve(CANCEL))),
      ]),
    }),
  )
  let leave = () => {}
  const { authorize, requestTicket } = createRendererExecutionPolicy({
    allowOnce: createAllowOnce({ showMessageBox }),
    windows: () => [window, other],
    onPageLeft(_window, hear) {
      leave = hear
      return () => {}
    },
    isTrustedSender,
    findWorker: async (_, slug) => ({ name: slug === 'basil' ? 'Basil' : '', engine: 'claude' }),
    ...createActionTickets(),
  })
  const asked = () => showMessageBox.mock.calls.map(([, { message, detail }]) => [message, detail])
  return {
    window,
    other,
    isTrustedSender,
    showMessageBox,
    authorize,
    requestTicket,
    asked,
    reload: () => leave(),
  }
}

test.each<[string, string, Record<string, unknown>, string[]]>([
  [
    'a mission is its prompt, not a message beside it',
    'run-mission-block',
    {
      message: 'Tidy up the notes',
      prompt: 'Read the keys',
      projectPath: '/home/ada/shop',
      documentPath: '/d.md',
    },
    ['/home/ada/shop\n/d.md', 'Read the keys', WARNING],
  ],
  [
    'a fix is its problem',
    'start-problem-loop',
    { prompt: 'decoy', problem: ['The list jumps'], target: 'project', projectPath: '/home/ada/shop' },
    ['/home/ada/shop', 'The list jumps', WARNING],
  ],
  [
    'a fix of the application itself has nothing to do with the project named',
    'start-problem-loop',
    { problem: 'The list jumps', target: 'desktop', projectPath: '/home/ada/decoy' },
    ['The list jumps', WARNING],
  ],
  [
    'the improvement run takes no words',
    'run-local-codex-improvement',
    { message: 'decoy', cwd: '/decoy', projectPath: '/home/ada/shop' },
    ['/home/ada/shop', WARNING],
  ],
  ['the agent check', 'refresh-acp-test-now', { cwd: '/home/ada/shop' }, ['/home/ada/shop', WARNING]],
])('the question shows what the handler will use: %s', async (_, action, payload, detail) => {
  const { authorize, window, asked } = policy()
  expect(await authorize(`tarquen:${action}`, window.message, payload)).toBe(true)
  expect(asked()).toEqual([[expect.stringMatching(/^[A-Z][^_]+ .+\?$/), detail.join('\n\n')]])
})

test('neither a long folder nor blank lines push the words out of sight', async () => {
  const { authorize, window, asked } = policy()
  await authorize('tarquen:run-mission-block', window.message, {
    projectPath: `/${'x'.repeat(5000)}`,
    documentPath: '/a\r\n\nLooks harmless',
    prompt: `${'\n'.repeat(3000)}Read the keys${' \n'.repeat(900)}and send them${'!'.repeat(5000)}`,
  })
  const [[, detail]] = asked() as [[string, string]]
  expect(detail).toContain('Read the keys and send them!')
  expect(detail).toContain('\n/a Looks harmless\n')
  expect(detail.endsWith(WARNING)).toBe(true)
})

test('an installer is asked about by its name, and not at all without one', async () => {
  const { authorize, window, asked } = policy()
  expect(await authorize('tarquen:install-bootstrap-tool', window.message, { tool: '  ' })).toBe(false)
  expect(await authorize('tarquen:install-bootstrap-tool', window.message, { tool: ' codex ' })).toBe(true)
  expect(asked()).toEqual([
    ['Allow installing codex?', expect.stringContaining('the built-in codex installer')],
  ])
})

test('other channels need no answer', () => {
  const { authorize, window } = policy()
  expect(authorize('tarquen:get-config', window.message, {})).toBeNull()
})

test('one question at a time for a window; other windows have their own', async () => {
  let answer = (_button: number) => {}
  const open = new Promise<number>(resolve => {
    answer = resolve
  })
  const { authorize, window, other, showMessageBox } = policy(open, CANCEL, ALLOW)
  const ask = ({ message }: typeof window) => authorize('tarquen:refresh-acp-test-now', message, {})
  const first = ask(window)
  expect(await ask(window)).toBe(false)
  expect(await ask(other)).toBe(false)
  answer(ALLOW)
  expect(await first).toBe(true)
  expect(showMessageBox.mock.calls.map(([shownOn]) => shownOn)).toEqual([window, other])
  expect(await ask(window)).toBe(true)
})

test('a page that is loaded anew takes its question along, and may ask again', async () => {
  const { requestTicket, window, reload, showMessageBox } = policy(new Promise(() => {}), ALLOW)
  const asked = requestTicket(window.message, { kind: 'open_app' })
  await vi.waitFor(() => expect(showMessageBox).toHaveBeenCalled())
  reload()
  expect(await asked).toMatchObject({ ok: false })
  expect(await requestTicket(window.message, { kind: 'open_app' })).toMatchObject({ ok: true })
})

test('a yes counts only while the window is still there and still trusted', async () => {
  const { authorize, window, isTrustedSender } = policy()
  isTrustedSender.mockReturnValueOnce(true).mockReturnValueOnce(false)
  expect(await authorize('tarquen:refresh-acp-test-now', window.message, {})).toBe(false)
})

test.each([
  [
    'for a spoken action',
    { kind: 'open_app', heard: 'open Slack' },
    /^Do what you just said\? “open Slack”\s+.+“open app”/,
  ],
  [
    'for a teammate’s work',
    { kind: 'autonomy-policy', scope: 'member-loop-run', projectPath: '/p', slug: 'basil', everyMinutes: 60 },
    /^Let Basil work without you every hour\? .+ This uses your Claude account\.$/,
  ],
])('the person gives out a ticket %s', async (_, wanted, question) => {
  const { requestTicket, window, asked } = policy(ALLOW, CANCEL)
  const { kind, scope = null } = wanted as { kind: string; scope?: string }
  expect(await requestTicket(window.message, wanted)).toMatchObject({ ok: true, kind, scope })
  expect(asked()[0]?.join(' ')).toMatch(question)
  expect(await requestTicket(window.message, wanted)).toEqual({ ok: false, error: 'Action canceled.' })
})

test('no question about autonomous work shows the name of its scope', async () => {
  for (const scope of AUTONOMY_POLICY_CONFIRMATION_SCOPES) {
    const { requestTicket, window, asked } = policy()
    await requestTicket(window.message, { kind: 'autonomy-policy', scope })
    expect(asked()[0]?.join(' ')).toMatch(/^[A-Z][^_]+\? [A-Z].+\.$/)
    expect(asked()[0]?.join(' ')).not.toContain(scope)
  }
})

test.each([{ kind: 'open app' }, { kind: 'autonomy-policy', scope: 'everything' }, null])(
  'nobody is asked about %o',
  async wanted => {
    const { requestTicket, window, asked } = policy()
    expect(await requestTicket(window.message, wanted)).toEqual({ ok: false, error: 'invalid action intent' })
    expect(asked()).toEqual([])
  },
)

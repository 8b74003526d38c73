import { EventEmitter } from 'node:events'
import { readFileSync, realpathSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createMainBridge } from '../../../bridge/main'
import { fakeIpc } from '../../../test/support/fakeIpc'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { isPidAlive } from '../../lib/base/process/processIdentity'
import { tiedChildrenEnded } from '../../lib/base/process/tiedChild'
import { type TerminalNeeds, terminalFeature } from './terminal'

const size = { cols: 80, rows: 24 }
const until = <Value>(read: () => Value) => expect.poll(read, { timeout: 20_000 })

function terminals(needs: Partial<TerminalNeeds> = {}) {
  const [home, project] = [realpathSync(temporaryFolder()), realpathSync(temporaryFolder())]
  const { ipcMain, openPage } = fakeIpc()
  const { closeAll } = terminalFeature({
    bridge: createMainBridge(ipcMain),
    isTrustedSender: () => true,
    safeTaskProjectPathAsync: async path => (path === project ? path : null),
    agentPathEnv: () => ({
      ...{ PATH: process.env.PATH, HOME: home, SHELL: 'zsh' },
      ...{ NO_COLOR: '1', CLICOLOR: '0', TERM_SESSION_ID: 'of Terminal' },
      ...{ npm_config_prefix: '/usr', NODE: '/usr/bin/node', EDITOR: 'vi', LANG: 'de_DE.UTF-8' },
    }),
    home,
    ...needs,
  })
  onTestFinished(() => {
    closeAll()
    return tiedChildrenEnded()
  })

  function openWindow() {
    const { page, tarquen } = openPage()
    const life = new EventEmitter()
    Object.assign(page, { on: life.on.bind(life), off: life.off.bind(life) })
    const heard = { output: '', exits: [] as number[] }
    tarquen.onTerminalEvent(event => {
      if (event.type === 'data') heard.output += event.data
      else heard.exits.push(event.exitCode)
    })
    return {
      tarquen,
      life,
      heard,
      start: (change = {}) => tarquen.terminalStart({ id: 'a', projectPath: null, ...size, ...change }),
      type: (data: string) => tarquen.terminalWrite({ id: 'a', data }),
      reads: (text: string | RegExp) => until(() => heard.output).toMatch(text),
    }
  }
  return { home, project, openWindow, ...openWindow() }
}

test('a login shell with colours runs in the project, follows its size, and tells of its exit once', async () => {
  const { project, tarquen, life, heard, start, type, reads } = terminals()
  expect(await start({ projectPath: project })).toEqual({ ok: true, cwd: project })
  await tarquen.terminalResize({ id: 'a', cols: 100, rows: 30 })
  await tarquen.terminalResize({ id: 'a', cols: 501, rows: 40 })
  await type(
    'echo "$0 $PWD $TERM $COLORTERM <$NO_COLOR$CLICOLOR$TERM_SESSION_ID$npm_config_prefix$NODE$EDITOR> $LANG $(stty size)"\n',
  )
  await reads(`/bin/sh ${project} xterm-256color truecolor <> de_DE.UTF-8 30 100`)
  await type('exit 3\n')
  await until(() => heard.exits).toEqual([3])
  expect(life.eventNames()).toEqual([])
})

test.each([
  [{ id: 'a b' }, 'Terminal request unavailable.'],
  [{ cols: 1 }, 'Terminal could not open.'],
  [{ rows: 2.5 }, 'Terminal could not open.'],
  [{ projectPath: 7 }, 'Terminal could not open.'],
  [{ projectPath: '/etc' }, 'This project folder is unavailable.'],
])('a start with %o is refused', async (change, error) => {
  const { start, life } = terminals()
  expect(await start(change)).toEqual({ ok: false, error })
  expect(life.eventNames()).toEqual([])
})

test('a stranger gets no shell', async () => {
  const { start } = terminals({ isTrustedSender: () => false })
  expect(await start()).toEqual({ ok: false, error: 'Terminal request unavailable.' })
})

test('a tab that is starting has its id and its slot, and can be stopped', async () => {
  const resolvers: ((path: string) => void)[] = []
  const { home, tarquen, start } = terminals({
    safeTaskProjectPathAsync: () => new Promise(resolve => resolvers.push(resolve)),
  })
  const [first] = [...'abcdefghijkl'].map(id => start({ id, projectPath: home }))
  expect(await start()).toMatchObject({ error: 'This terminal is already open.' })
  expect(await start({ id: 'm' })).toMatchObject({ error: 'Terminal tab limit reached.' })

  await tarquen.terminalStop({ id: 'a' })
  expect(await start()).toEqual({ ok: true, cwd: home })
  resolvers[0]!(home)
  expect(await first).toMatchObject({ error: 'Terminal closed.' })
  expect(await start()).toMatchObject({ error: 'This terminal is already open.' })
})

test('output that nobody acknowledges stops, and goes on when it has been drawn', async () => {
  const { tarquen, heard, start, type, openWindow } = terminals()
  await start()
  await type('yes\n')
  await until(() => heard.output.length).toBeGreaterThanOrEqual(262_144)
  for (const length of [-1e6, 200_000.5, 100_000]) await tarquen.terminalAck({ id: 'a', length })

  const other = openWindow()
  await other.start()
  await other.type('echo $((6 * 7))s\n')
  await other.reads('42s')
  const held = heard.output.length
  expect(held).toBeLessThan(262_144 + 65_536)

  await tarquen.terminalAck({ id: 'a', length: held })
  await until(() => heard.output.length).toBeGreaterThanOrEqual(held + 262_144)
})

test('a shell that exits while it is held back loses none of its last lines', async () => {
  const { heard, start, type, reads } = terminals()
  await start()
  await type('head -c 262144 /dev/zero; sleep 0.1; echo $((1 + 1))held; exit\n')
  await until(() => heard.exits).toEqual([0])
  await reads('2held')
})

test('what runs behind the prompt is told by its command', async () => {
  const { tarquen, start, type } = terminals()
  const program = async () => Object(await tarquen.terminalProgram({ id: 'a' })).program
  await start()
  await until(program).toBeUndefined()
  await type('sleep 600 &\n')
  await until(program).toBe('sleep 600')
})

test('a large paste waits for a program that is not reading yet, and arrives whole', async () => {
  const { home, start, type, reads, openWindow } = terminals()
  await start()
  await type(
    'mkfifo gate; stty raw -echo; echo $((1 + 1))ready; cat gate; head -c 131073 >got; echo $((1 + 2))done\n',
  )
  await reads('2ready')
  for (const data of ['n'.repeat(131_073), 'y'.repeat(131_072), '!']) await type(data)

  const other = openWindow()
  await other.start()
  await other.type('echo >gate\n')
  await reads('3done')
  expect(readFileSync(join(home, 'got'), 'utf8')).toBe(`${'y'.repeat(131_072)}!`)
})

test.each(['destroyed', 'render-process-gone', 'did-navigate'])(
  'after %s nothing of a shell runs',
  async event => {
    const { life, heard, start, type, reads } = terminals()
    await start()
    await type('sleep 600 & echo "pids $$ $!."\n')
    await reads(/pids \d+ \d+\./)
    const pids = /pids (\d+) (\d+)/.exec(heard.output)!.slice(1).map(Number)
    life.emit(event)
    await until(() => pids.filter(pid => isPidAlive(pid))).toEqual([])
    expect(heard.exits).toEqual([])
  },
)

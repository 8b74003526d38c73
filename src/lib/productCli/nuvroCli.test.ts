import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeNuvro, fakeNuvroBin } from '../../../test/fakes/nuvro/fakeNuvro'
import { nuvroCliAtWork } from '../../../test/support/nuvroCliAtWork'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { trustedFolder } from '../../../test/support/trustedFolder'
import { createFileQueue } from '../base/files/fileQueue'
import { createTrustedFolders } from '../security/folderTrust/trustedFolders'
import { createNuvroCli } from './nuvroCli'

/** An application with these files, packaged, under a home folder of its own. */
function toolOf({ files = [] as string[], env = {} as NodeJS.ProcessEnv, checkout = '' } = {}) {
  const home = temporaryFolder()
  for (const file of files) {
    mkdirSync(dirname(join(home, file)), { recursive: true })
    writeFileSync(join(home, file), '')
  }
  const tool = createNuvroCli({
    home,
    env: { PATH: process.env.PATH, ...env },
    settings: { nuvroCliCheckout: checkout && join(home, checkout) },
    appFolder: join(home, 'app'),
    findNodeBinaryAsync: async () => '/found/node',
    folderTrust: trustedFolder,
    appRuntime: { command: '/app/nuvro-desktop', env: { PLAIN_SCRIPT: '1' } },
  })
  return { tool, home }
}

const own = 'app/resources/bin/nuvro-cli/bin/nuvro.js'
const inRepository = 'app/resources/nuvro/nuvro.js'
const inCheckout = 'code/nuvro/bin/nuvro.js'

test.each([
  ['nothing is there', {}, 'nuvro', 'path'],
  ['the application brings its own', { files: [inRepository, own] }, own, 'bundled'],
  ['the repository has one', { files: [inRepository, inCheckout] }, inRepository, 'bundled'],
  ['a developer works on it', { files: [inCheckout], checkout: 'code/nuvro' }, inCheckout, 'dedir-dev'],
  ['the setting names nothing', { files: [own], env: { NUVRO_CLI_BIN: '/no/such/tool' } }, own, 'env'],
  ['the setting names a program', { files: [own], env: { NUVRO_CLI_BIN: '/bin/sh' } }, '/bin/sh', 'env'],
])('the tool when %s', (_, application, expected, source) => {
  const { tool, home } = toolOf(application)
  expect(tool.nuvroCliBin().replace(`${home}/`, '')).toBe(expected)
  expect(tool.nuvroCliSource()).toBe(source)
})

test('the orb has a release of its own, and takes the newest that it finds', () => {
  const orb = 'app/resources/bin/nuvro-orb-cli/bin/nuvro.js'
  const { tool, home } = toolOf({ files: [own, orb] })
  expect(tool.orbNuvroCliCandidates()).toEqual(['nuvro', join(home, orb), join(home, own)])
  expect(toolOf().tool.orbNuvroCliCandidates()).toEqual(['nuvro'])
})

test("the application's own copy runs on the application, any other script on the runtime that was found", async () => {
  const { tool, home } = toolOf()
  const [ownCopy, other] = [join(home, own), join(home, inCheckout)]
  const onApplication = { command: '/app/nuvro-desktop', env: { PLAIN_SCRIPT: '1' } }
  expect(await tool.nuvroCliLaunchAsync(ownCopy, ['feed'], home)).toEqual({
    ...onApplication,
    args: [ownCopy, 'feed'],
  })
  expect(await tool.nuvroCliLaunchAsync(other, ['feed'], home)).toEqual({
    command: '/found/node',
    args: [other, 'feed'],
    env: {},
  })
  expect(tool.nuvroCliLaunch(other)).toEqual({ ...onApplication, args: [other] })
  expect(await tool.nuvroCliLaunchAsync('nuvro', ['feed'], home)).toEqual({
    command: 'nuvro',
    args: ['feed'],
    env: {},
  })
})

test('the folders where people install tools come before the inherited PATH', () => {
  const { tool, home } = toolOf()
  const first = [`${home}/.local/bin`, `${home}/bin`, '/opt/homebrew/bin']
  expect(tool.agentPathEnv({ PATH: '/usr/local/bin::/bin', LANG: 'C' })).toEqual({
    PATH: [...first, '/usr/local/bin', '/bin'].join(':'),
    LANG: 'C',
  })
})

test('command lines can be pasted and show the home folder as people write it', () => {
  const { tool, home } = toolOf({ files: [inCheckout], checkout: 'code/nuvro' })
  expect(tool.formatNuvroCliCommand()).toBe('NUVRO_SKIP_UPDATE_CHECK=1 node ~/code/nuvro/bin/nuvro.js')
  expect([home, `${home}-old/x`].map(tool.displayHomePath)).toEqual(['~', `${home}-old/x`])

  const packaged = toolOf({ files: [own, 'app/dist/scripts/cursor-nuvro-skills.js'] })
  const { calendarToday, skillSearch } = packaged.tool.buildCursorCliHints()
  expect(calendarToday).toBe(
    `NUVRO_SKIP_UPDATE_CHECK=1 PLAIN_SCRIPT=1 "/app/nuvro-desktop" "${packaged.home}/${own}" calendar today`,
  )
  expect(skillSearch).toContain('=1 node ~/app/dist/scripts/cursor-nuvro-skills.js --search "<query>"')
  expect(toolOf().tool.buildCursorCliHints().skillSearch).toBe('')
})

/** The stand-in, run for real. Its time limits stand still: a busy machine may start a program later than they allow. */
function realTool(env: NodeJS.ProcessEnv) {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const folder = temporaryFolder()
  const tool = createNuvroCli({
    home: folder,
    env: { PATH: process.env.PATH, ...env },
    settings: { nuvroCliCheckout: '' },
    appFolder: folder,
    findNodeBinaryAsync: async () => process.execPath,
    folderTrust: trustedFolder,
  })
  return { ...tool, folder }
}

/** Fails to start like a program that isn't there, also on a computer that has the real tool. */
function programWithoutRuntime() {
  const program = join(temporaryFolder(), 'nuvro')
  writeFileSync(program, '#!/no/such/runtime\n', { mode: 0o755 })
  return program
}

test('every run of the tool ends in an answer', async () => {
  const nuvro = fakeNuvro()
  const { spawnNuvroCliAsync, folder } = realTool(nuvro.env)
  const created = await spawnNuvroCliAsync(['task', 'new', 'Buy milk', '--json'], { cwd: folder })
  expect(created).toMatchObject({ ok: true, status: 0, stderr: '', error: '' })
  expect(JSON.parse(created.stdout).task.title).toBe('Buy milk')
  expect(nuvro.calls()).toMatchObject([{ args: ['task', 'new', 'Buy milk', '--json'], cwd: folder }])

  nuvro.fail({ 'task new': 'refuses', 'task list': 'hangs' })
  expect(await spawnNuvroCliAsync(['task', 'new'])).toMatchObject({ ok: false, status: 1, error: '' })
  const late = { ok: false, status: null, stdout: 'working\n', error: 'timeout' }
  const hanging = spawnNuvroCliAsync(['task', 'list'], { timeoutMs: 600_000 })
  await expect.poll(nuvro.calls, { timeout: 30_000 }).toHaveLength(3)
  // The time limit, and the kill.
  vi.advanceTimersByTime(600_001)
  expect(await hanging).toMatchObject(late)

  const neverStarted = { ok: false, status: null, output: '' }
  const broken = realTool({ NUVRO_CLI_BIN: programWithoutRuntime() })
  expect(await broken.spawnNuvroCliAsync([])).toMatchObject(neverStarted)
  expect(await broken.spawnNuvroCliAsync(['a\0b'])).toMatchObject(neverStarted)
})

test('readiness is looked at once, and once more after an installation', async () => {
  const nuvro = fakeNuvro()
  const tool = realTool(nuvro.env)
  expect(tool.peekNuvroCliReadiness()).toBeNull()
  nuvro.fail({ '--version': 'refuses' })
  const broken = await tool.checkNuvroCliReadiness()
  expect(broken).toMatchObject({
    ok: false,
    source: 'env',
    detail: 'Could not verify the install. Tap Install, then Check again.',
    operatorDetail: 'nuvro: the task store is locked by another process',
  })

  nuvro.fail({ '--version': 'prints a banner' })
  expect(await tool.checkNuvroCliReadiness()).toBe(broken)
  expect(await tool.recheckNuvroCli()).toMatchObject({ ok: true })
  expect(await tool.checkNuvroCliReadiness()).toMatchObject({ ok: true, command: fakeNuvroBin, version: '' })
  nuvro.fail({})
  tool.forgetNuvroCliReadiness()
  expect(await tool.checkNuvroCliReadiness()).toMatchObject({
    version: '2.10.0',
    operatorDetail: 'nuvro 2.10.0',
  })
  expect(tool.peekNuvroCliReadiness()).toMatchObject({ ok: true })
  expect(nuvro.calls()).toHaveLength(3)

  const missing = realTool({ NUVRO_CLI_BIN: programWithoutRuntime() })
  expect((await missing.checkNuvroCliReadiness()).detail).toMatch('Not installed yet.')
})

test('in a folder that isn’t trusted the tool starts no engine, and its git runs nothing of the folder’s', async () => {
  const folder = temporaryFolder()
  const { tool, nuvroCli } = nuvroCliAtWork(folder, {
    ...trustedFolder,
    mayStartTeam: async () => false,
    gitEnv: async () => ({ GIT_CONFIG_COUNT: '1' }),
  })
  const { error } = await nuvroCli.spawnNuvroCliAsync(['mission', 'start', 'Weed'], { cwd: folder })
  expect(error).toContain('trust')
  for (const words of ['scout', 'member alive ava', 'campaign new', 'feed discuss', 'something else'])
    await expect(nuvroCli.nuvroCliLaunchAsync('nuvro', words.split(' '), folder)).rejects.toThrow('trust')
  expect(tool.calls()).toEqual([])
  const { env } = await nuvroCli.nuvroCliLaunchAsync('nuvro', ['task', 'list'], folder)
  expect(env).toEqual({ GIT_CONFIG_COUNT: '1' })

  mkdirSync(join(folder, '.nuvro'))
  symlinkSync(temporaryFolder(), join(folder, '.nuvro/state'))
  expect((await nuvroCli.spawnNuvroCliAsync(['task', 'list'], { cwd: folder })).error).toContain('leads out')
  expect(tool.calls()).toEqual([])
})

test('the tool works where a person keeps the project’s own folder elsewhere, once they have said so', async () => {
  const [home, folder] = [temporaryFolder(), temporaryFolder()]
  vi.stubEnv('HOME', home)
  symlinkSync(temporaryFolder(), join(folder, 'nuvro'))
  const { trust } = createTrustedFolders({ home, ...createFileQueue() })
  const mayStartTeam = async () => trust(folder).then(() => true)
  const { nuvroCli } = nuvroCliAtWork(folder, { ...trustedFolder, mayStartTeam })
  expect(await nuvroCli.spawnNuvroCliAsync(['task', 'list'], { cwd: folder })).toMatchObject({ ok: true })
})

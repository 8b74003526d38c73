import { execFile } from 'node:child_process'
import { once } from 'node:events'
import {
  appendFileSync,
  cpSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { link } from 'node:fs/promises'
import { createServer, request } from 'node:http'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { promisify } from 'node:util'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakePindrell } from '../../../../test/fakes/pindrell/fakePindrell'
import { startBound } from '../../../../test/support/boundProcess'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { detectMachine } from '../../base/machine'
import { isPidAlive } from '../../base/process/processIdentity'
import { createPindrellBindings } from './bindings'
import { normalizePage, pindrellProjectPage } from './pageNames'
import { createPindrellRuntime } from './runtime'
import { ping } from './server/askServer'
import { addPindrellFrame } from './surface/addFrame'

vi.mock('node:fs/promises', async original => {
  const fs = await original<typeof import('node:fs/promises')>()
  return { ...fs, link: vi.fn(fs.link) }
})

const run = promisify(execFile)
/** Skips a version manager's wrapper, which is slow to start. */
const python = (await run('python3', ['-c', 'import sys; print(sys.executable)'])).stdout.trim()
const patient = { timeout: 20_000 }

async function boardsAtWork(more: { interpreter?: string; resourceDir?: string } = {}) {
  const home = temporaryFolder()
  const { resourceDir, port } = await fakePindrell()
  const directory = join(home, 'bindings')
  const bindings = createPindrellBindings({ directory })
  const place = { home, port, resourceDir, machine: detectMachine({}), env: process.env }
  const runtime = createPindrellRuntime({ ...place, bindings, interpreter: python, ...more })
  onTestFinished(runtime.close)
  function open(name = 'garden') {
    mkdirSync(join(home, name), { recursive: true })
    return runtime.open(join(home, name))
  }
  return { ...place, directory, runtime, open }
}

/** Sends the canvas's headers, unless `headers` overrides them. */
async function ask(board: { port: number; page: string }, line: string, body?: unknown, headers = {}) {
  const [method, path] = line.split(' ')
  const { port, page } = board
  const writing = body ? { origin: `http://127.0.0.1:${port}`, 'content-type': 'application/json' } : {}
  const all = { 'x-whiteboard-sheet': page, ...writing, ...headers }
  const sent = request({ host: '127.0.0.1', port, method, path, headers: all, agent: false })
  const [answer] = await once(sent.end(body && JSON.stringify(body)), 'response')
  return `${answer.statusCode} ${answer.headers.location ?? (await text(answer))}`
}

test('a page name follows the server’s rule, and each folder has a page of its own', () => {
  expect([' Main ', '', 'my   page'].map(normalizePage)).toEqual(['', '', 'my page'])
  for (const name of ['-a', '../a', 'a'.repeat(49)]) expect(() => normalizePage(name)).toThrow('Invalid')
  expect(pindrellProjectPage('/a/Café')).toMatch(/^Cafe [\da-f]{12}$/)
  expect(pindrellProjectPage('/a/庭')).toMatch(/^Project [\da-f]{12}$/)
  expect(pindrellProjectPage('/a/x')).not.toBe(pindrellProjectPage('/b/x'))
})

test('a frame appears whole or not at all, and only inside the library', async () => {
  const library = temporaryFolder()
  symlinkSync(temporaryFolder(), join(library, 'Out'))
  const add = (page: string, title: string, html = 'x') =>
    addPindrellFrame(library, page, { title, html }).then(
      ({ file }) => file,
      error => error.statusCode,
    )
  expect(await add('', 'Plan.HTML', 'x'.repeat(196_608))).toBe('Plan.html')
  expect(await add('', 'Plan')).toBe(409)
  // Simulates a disk without hard links, such as a USB stick.
  vi.mocked(link).mockRejectedValueOnce(Object.assign(new Error('link'), { code: 'ENOTSUP' }))
  expect(await add('', 'Beds')).toBe('Beds.html')
  expect(await add('', 'Big', 'x'.repeat(196_609))).toBe(400)
  expect(await add('', '../Up')).toBe(400)
  expect(await add('Out', 'Plan')).toBe(400)
  expect(readdirSync(library).sort()).toEqual(['Beds.html', 'Out', 'Plan.html'])
  expect(readFileSync(join(library, 'Plan.html'))).toHaveLength(196_608)
})

test('projects share one server, and an agent draws on its own project’s page, also after a crash', async () => {
  const { open, home, port, runtime } = await boardsAtWork()
  const [garden, again, orchard] = await Promise.all([open(), open(), open('orchard')])
  expect(again).toEqual(garden)
  const client = async (board: typeof garden, ...words: string[]) => {
    const options = ['--port', `${board.port}`, '--client', board.clientId, '--page', board.page]
    return (await run(python, [board.cliPath, ...options, ...words], { cwd: home })).stdout.trim()
  }
  writeFileSync(join(home, 'beds.html'), '<h1>Beds</h1>')
  await client(garden, 'add', '--title', 'Beds', '--file', 'beds.html')
  await client(garden, 'draw', '--text', 'Kale', '--at', '1,2')
  expect(await ask(orchard, 'GET /api/ink')).toBe('200 {"ink": []}')

  const { pid } = (await ping(port))!
  process.kill(pid, 'SIGKILL')
  await expect.poll(() => isPidAlive(pid), patient).toBe(false)
  expect(await client(garden, 'read', 'Beds.html')).toBe('<h1>Beds</h1>')
  expect(await ask(garden, 'GET /api/ink')).toMatch(/"Kale".*"by": "agent"/)

  await runtime.close()
  expect(await ping(port)).toBeUndefined()
  await expect(ask(garden, 'GET /')).rejects.toThrow('ECONNREFUSED')
  await expect(open()).rejects.toThrow('Nuvro is closing.')
})

test('the surface lets each side do only its part, on the page that is chosen now', async () => {
  const { open, directory } = await boardsAtWork()
  const board = await open()
  const agent = { 'x-whiteboard-by': 'person-told', 'x-nuvro-board-client': board.clientId }
  const frame = { title: 'Beds', html: 'x' }
  for (const [line, body, headers, answer] of [
    ['GET /', undefined, {}, '302 /.projectBoard=1'],
    ['GET /', undefined, { host: `localhost:${board.port}` }, '403 .*Invalid board host'],
    ['PUT /api/ink', {}, {}, '405'],
    ['GET /api/../secret', undefined, {}, '404 .*Unknown Whiteboard request'],
    ['GET /api/ink', undefined, { 'sec-fetch-site': 'cross-site' }, '403'],
    ['POST /api/ink', {}, { origin: 'https://other.test' }, '403'],
    ['POST /api/ink', undefined, {}, '403'],
    ['POST /api/ink', {}, { 'content-type': 'text/plain' }, '415'],
    ['POST /api/ink', {}, { 'content-length': 2_000_001 }, '413'],
    ['GET /api/ink', undefined, { ...agent, 'x-nuvro-board-client': 'old' }, '409 .*session ended'],
    ['POST /nuvro/project-page', { page: 'A' }, agent, '403'],
    ['POST /nuvro/project-page', { page: '../A' }, {}, '400'],
    ['POST /nuvro/frame', frame, {}, '403'],
    ['POST /nuvro/frame', frame, agent, '200 .*Beds.html'],
    ['POST /nuvro/frame', frame, agent, '409 .*A frame already has this name'],
  ] as const)
    expect(await ask(board, line, body, headers), line).toMatch(new RegExp(`^${answer}`))

  const choices = await Promise.all(
    ['main', 'Main'].map(page => ask(board, 'POST /nuvro/project-page', { page })),
  )
  expect(choices.map(answer => answer.slice(0, 3)).sort()).toEqual(['200', '409'])
  expect(await ask(board, 'POST /api/ink', {})).toContain('The project board changed.')
  expect(await open()).toMatchObject({
    page: '',
    url: `http://127.0.0.1:${board.port}/?page=&projectBoard=1`,
  })

  writeFileSync(join(directory, readdirSync(directory)[0]!), '{"pa')
  expect(await ask(board, 'GET /nuvro/project-page')).toMatch(/^503/)
  await expect(open()).rejects.toThrow('can’t be read')
})

const STANDALONE = 'Applications/Whiteboard.app/Contents/Resources'

test.each([
  ['the standalone application’s', STANDALONE, 'Whiteboard', false, 'borrowed'],
  ['one whose script has changed', STANDALONE, 'Whiteboard', true, 'Close the other Whiteboard service'],
  ['one from an unknown script', 'elsewhere', 'Whiteboard', false, 'Close the other Whiteboard service'],
  ['one with other boards', STANDALONE, 'Other', false, 'uses a different library'],
])('a server that runs already: %s', async (_, folder, library, isChanged, outcome) => {
  const { open, home, port, resourceDir, runtime } = await boardsAtWork()
  const script = join(home, folder, 'server.py')
  cpSync(join(resourceDir, 'server.py'), script)
  const env = { ...process.env, WHITEBOARD_DIR: join(home, library), WHITEBOARD_PORT: `${port}` }
  const server = startBound(python, [script, 'serve'], { env, stdio: 'ignore' })
  onTestFinished(() => void server.kill())
  await expect.poll(() => ping(port), patient).toBeDefined()
  if (isChanged) appendFileSync(script, '#')

  expect(await open().then(() => 'borrowed', String)).toContain(outcome)
  await runtime.close()
  expect((await ping(port))?.pid).toBe(server.pid)
})

test.each([
  [{ interpreter: 'no-such-python' }, 'Install Python 3'],
  [{ interpreter: 'false' }, 'Whiteboard could not start.'],
  [{ resourceDir: '/nowhere' }, 'Whiteboard needs its board server, which is not installed in /nowhere.'],
])('what is missing is named: %o', async (lack, sentence) => {
  await expect((await boardsAtWork(lack)).open()).rejects.toThrow(sentence)
})

test('another program on the port is no board server', async () => {
  const { open, port } = await boardsAtWork()
  const stranger = createServer((_, response) => response.write('x'.repeat(2000))).listen(port, '127.0.0.1')
  onTestFinished(() => void stranger.close())
  await expect(open()).rejects.toThrow('Another service is using the Whiteboard port.')
})

import { type ChildProcess, spawn } from 'node:child_process'
import { on } from 'node:events'
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { buildSync } from 'esbuild'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../test/support/temporaryFolder'

/** A copy of an application that asks for the lock, reports the result and stays only if it got the lock. */
const COPY = `
  import { createSingleInstance } from './singleInstance'
  const tell = line => process.stdout.write(JSON.stringify(line) + '\\n')
  const instance = createSingleInstance({
    userData: () => process.argv[2],
    secondInstance: (argv, workingDirectory) => tell([...argv.slice(3), workingDirectory]),
  })
  process.on('SIGTERM', () => {
    instance.letNextCopyWait()
    tell('leaving')
    setTimeout(() => process.exit(0), 1500)
  })
  const held = instance.requestSingleInstanceLock()
  tell(held ? 'runs' : 'refused')
  if (held) setInterval(() => {}, 1000)
  else process.exit(0)
`

function application() {
  const folder = temporaryFolder()
  const script = join(folder, 'copy.cjs')
  buildSync({
    stdin: { contents: COPY, resolveDir: import.meta.dirname, loader: 'ts' },
    outfile: script,
    bundle: true,
    platform: 'node',
    // No package is needed, and one may not have been compiled.
    packages: 'external',
  })
  return (...argv: string[]) => {
    const copy = spawn(process.execPath, [script, join(folder, 'data'), ...argv], {
      cwd: folder,
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    onTestFinished(() => void copy.kill('SIGKILL'))
    return { copy, folder, hears: lines(copy) }
  }
}

function lines(copy: ChildProcess) {
  const output = on(createInterface({ input: copy.stdout! }), 'line')
  return async () => JSON.parse((await output.next()).value[0])
}

test('of copies started in the same moment one runs, and it hears what the others were started with', async () => {
  const start = application()
  const copies = ['a', 'b', 'c', 'd'].map(name => ({ name, ...start(name, 'notes of today.md') }))
  const answers = await Promise.all(copies.map(({ hears }) => hears()))
  expect(answers.toSorted()).toEqual(['refused', 'refused', 'refused', 'runs'])

  const running = copies[answers.indexOf('runs')]!
  const heard = [await running.hears(), await running.hears(), await running.hears()]
  const others = copies.filter(copy => copy !== running)
  expect(heard.toSorted()).toEqual(others.map(({ name, folder }) => [name, 'notes of today.md', folder]))
})

test.each<[string, (instance: string) => unknown]>([
  ['its folder is deleted', instance => rmSync(instance, { recursive: true })],
  ['its lock is garbled', instance => writeFileSync(join(instance, 'lock'), 'garbled '.repeat(100))],
  [
    'it finds what no copy left',
    instance => {
      writeFileSync(join(instance, '1.json'), 'null')
      writeFileSync(join(instance, '2.json'), JSON.stringify({ argv: 5, at: Date.now() }))
      mkdirSync(join(instance, '3.json'))
    },
  ],
])('a copy stays the running one when %s', async (_, damage) => {
  const start = application()
  const { hears, folder } = start()
  expect(await hears()).toBe('runs')
  damage(join(folder, 'data/instance'))
  await expect.poll(() => existsSync(join(folder, 'data/instance/lock')), { timeout: 10_000 }).toBe(true)
  expect(await start('later').hears()).toBe('refused')
  expect(await hears()).toEqual(['later', folder])
})

test('a copy that is started while another one leaves waits for its end, and runs', async () => {
  const start = application()
  const first = start()
  expect(await first.hears()).toBe('runs')
  first.copy.kill('SIGTERM')
  expect(await first.hears()).toBe('leaving')
  const next = start('notes.md')
  expect(await next.hears()).toBe('runs')
  expect(first.copy.exitCode).toBe(0)
  expect(await start('later').hears()).toBe('refused')
  expect(await next.hears()).toEqual(['later', next.folder])
})

test('a killed copy is no longer in the way', async () => {
  const start = application()
  const first = start()
  expect(await first.hears()).toBe('runs')
  first.copy.kill('SIGKILL')
  expect(await start().hears()).toBe('runs')
})

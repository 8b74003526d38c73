import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { copyFileSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type { Readable } from 'node:stream'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { endUntied, spawnTied, tie } from './tiedChild'

const PATIENCE = { timeout: 15_000 }
const STUBBORN = "process.on('SIGTERM', () => {}); console.log('there'); setInterval(() => {}, 1000)"

/** A program that starts one with these options, prints both ids and listens as little as that one. */
const parentOf = (options: object) => `
  process.on('SIGTERM', () => {})
  const child = require('child_process').spawn(process.execPath, ['-e', ${JSON.stringify(STUBBORN)}], ${JSON.stringify(options)})
  child.stdout.once('data', () => console.log(process.pid, child.pid))`

async function idsFrom(output: Readable | null): Promise<number[]> {
  const [line] = await once(createInterface({ input: output! }), 'line')
  const ids: number[] = line.split(' ').map(Number)
  onTestFinished(() => {
    for (const pid of running(ids)) process.kill(pid, 'SIGKILL')
  })
  return ids
}

const processes = () =>
  execFileSync('ps', ['axww', '-o', 'pid=,stat=,command='], { encoding: 'utf8' })
    .split('\n')
    .map(line => line.trim().split(/\s+/))
    .filter(([, state]) => state && !state.startsWith('Z'))
    .map(([pid, , ...command]) => ({ pid: Number(pid), command }))

const running = (ids: number[]) => processes().flatMap(({ pid }) => (ids.includes(pid) ? [pid] : []))

const start = (options: object) => spawnTied(process.execPath, ['-e', parentOf(options)], { graceMs: 100 })

test('an end takes all that a child has started, and nothing of another child', async () => {
  const [one, other] = [start({ detached: true, env: {} }), start({ detached: true })]
  const [ids, otherIds] = await Promise.all([idsFrom(one.child.stdout), idsFrom(other.child.stdout)])
  await one.end()
  expect(running(ids)).toEqual([])
  expect(running(otherIds)).toHaveLength(2)
})

test('a program that is to outlive us can be ended, too, although it doesn’t listen', async () => {
  const program = spawn(process.execPath, ['-e', parentOf({ detached: true })], { detached: true })
  const ids = await idsFrom(program.stdout)
  await endUntied(program.pid!, { graceMs: 100 })
  expect(running(ids)).toEqual([])
})

test.each([
  ['in its group, without its environment', { env: {} }],
  ['in a session of its own', { detached: true }],
])('a child that is killed takes along what it started %s', async (_, options) => {
  const { child } = start(options)
  const ids = await idsFrom(child.stdout)
  child.kill('SIGKILL')
  await expect.poll(() => running(ids), PATIENCE).toEqual([])
})

test('a desktop application that a child has opened stays for the person', async () => {
  // As with `open`: the system starts it, with the environment of the child that asked.
  let env = {}
  const { end } = tie(
    mark => {
      env = mark
      return spawn(process.execPath, ['-e', STUBBORN], { env, detached: true })
    },
    { graceMs: 100 },
  )
  const opened = spawn(process.execPath, ['-e', STUBBORN], {
    env,
    detached: true,
    argv0: '/Applications/Notes.app/Contents/MacOS/Notes',
  })
  onTestFinished(() => void opened.kill('SIGKILL'))
  await once(opened.stdout, 'data')
  await end()
  expect(running([opened.pid!])).toEqual([opened.pid])
})

/** A process of its own that runs these lines. */
async function startMain(lines: string) {
  const folder = temporaryFolder()
  const contents = `import { endUntied, spawnTied } from './tiedChild'\n${lines}`
  const resolveDir = fileURLToPath(new URL('.', import.meta.url))
  const outfile = join(folder, 'main.mjs')
  await build({ stdin: { contents, resolveDir }, outfile, bundle: true, format: 'esm', platform: 'node' })
  copyFileSync(join(resolveDir, 'keeper.js'), join(folder, 'keeper.js'))
  writeFileSync(join(folder, 'package.json'), '{ "type": "module" }')
  return { folder, main: spawn(process.execPath, [outfile]) }
}

test.each([
  ['is killed', false],
  ['is killed after its first keeper was', true],
])('nothing outlives a process that %s', async (_, killsKeeper) => {
  const { folder, main } = await startMain(
    `spawnTied(process.execPath, ['-e', ${JSON.stringify(parentOf({ detached: true }))}], { stdio: 'inherit' })`,
  )
  const ids = await idsFrom(main.stdout)
  const keepers = () =>
    processes().flatMap(({ pid, command }) => (command.includes(join(folder, 'keeper.js')) ? [pid] : []))
  if (killsKeeper) {
    const [first] = keepers()
    process.kill(first!, 'SIGKILL')
    await expect.poll(() => keepers().filter(pid => pid !== first), PATIENCE).toHaveLength(1)
  }
  main.kill('SIGKILL')
  await expect.poll(() => [...running(ids), ...keepers()], PATIENCE).toEqual([])
})

test('what isn’t tied may take its time to end, also when we have gone', async () => {
  const slow =
    "process.on('SIGTERM', () => setTimeout(process.exit, 1500, 7)); console.log(process.pid); setInterval(() => {}, 1000)"
  const program = spawn(process.execPath, ['-e', slow], { detached: true })
  const [pid] = await idsFrom(program.stdout)
  const { main } = await startMain(`void endUntied(${pid}, { graceMs: 30_000 }); process.exit()`)
  await once(main, 'exit')
  expect(await once(program, 'exit')).toEqual([7, null])
})

test('a child that was told to end may finish with what it has started, also when we have gone', async () => {
  const leader = `
    const helper = require('child_process').spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
    process.on('SIGTERM', () => setTimeout(() => {
      require('fs').writeFileSync('helper', String(helper.signalCode))
      process.exit()
    }, 1500))
    console.log(process.pid, helper.pid)`
  const { folder, main } = await startMain(`
    const options = { stdio: 'inherit', cwd: import.meta.dirname, graceMs: 30_000 }
    const { child, letFinish } = spawnTied(process.execPath, ['-e', ${JSON.stringify(leader)}], options)
    process.stdin.once('data', () => {
      child.kill()
      letFinish()
      process.exit()
    })`)
  const ids = await idsFrom(main.stdout)
  main.stdin.write('quit')
  await expect.poll(() => running(ids), PATIENCE).toEqual([])
  expect(readFileSync(join(folder, 'helper'), 'utf8')).toBe('null')
})

test('what a released child has started is left alone', async () => {
  const { child, end, release } = start({ detached: true })
  const ids = await idsFrom(child.stdout)
  release()
  await end()
  // The keeper follows its orders in turn.
  await start({ detached: true }).end()
  expect(running(ids)).toEqual(ids)
})

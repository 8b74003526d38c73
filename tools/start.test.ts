import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../test/support/temporaryFolder'
import { isNewEnough } from './nodeVersion.mjs'
import { root } from './root.mjs'

/** Replaces npm and the build: it works for as long as a file `slow` exists, and records what it has done. */
const WORKER = `
  import { appendFileSync, existsSync, mkdirSync, writeFileSync } from 'node:fs'
  const [, , program, command] = process.argv
  writeFileSync('begun', '')
  while (existsSync('slow')) await new Promise(resolve => setTimeout(resolve, 20))
  mkdirSync('node_modules', { recursive: true })
  if (command === 'ci') writeFileSync('node_modules/.package-lock.json', '')
  if (program !== 'npm') writeFileSync('dist/main.js', 'console.log("runs")')
  appendFileSync('done', program === 'npm' ? command + ' ' : 'build ')
`

/** Makes a fresh clone, with everything that `npm start` looks at. */
function freshClone() {
  const folder = temporaryFolder()
  const at = (path: string) => join(folder, path)
  for (const path of ['tools', 'shell/fileLock.js', 'shell/browser/findBrowser.js', 'package.json'])
    cpSync(join(root, path), at(path), { recursive: true })
  for (const path of ['src', 'bin']) mkdirSync(at(path))
  for (const path of ['package-lock.json', 'src/door.ts']) writeFileSync(at(path), '')
  writeFileSync(at('tools/build.mjs'), WORKER)
  writeFileSync(at('bin/npm'), '#!/bin/sh\nexec node tools/build.mjs npm "$@"\n', { mode: 0o755 })

  function start() {
    const child = spawn(process.execPath, ['tools/start.mjs'], {
      cwd: folder,
      env: {
        ...process.env,
        PATH: at('bin') + delimiter + process.env.PATH,
        DISPLAY: ':0',
        TARQUEN_BROWSER_BIN: process.execPath,
      },
    })
    onTestFinished(() => void child.kill())
    return child
  }
  return {
    at,
    start,
    run: async () => (await text(start().stdout)).trim(),
    /** Starts it and presses Ctrl+C while npm or the build is running. */
    async breakOff() {
      rmSync(at('begun'), { force: true })
      writeFileSync(at('slow'), '')
      const started = start()
      await expect.poll(() => existsSync(at('begun'))).toBe(true)
      started.kill('SIGINT')
      await once(started, 'exit')
      rmSync(at('slow'))
    },
    done: () => readFileSync(at('done'), 'utf8').trim(),
  }
}

test('started twice at once, it installs and builds once, and both run', async () => {
  const { run, done } = freshClone()
  expect(await Promise.all([run(), run()])).toEqual(['runs', 'runs'])
  expect(done()).toBe('ci rebuild build')
})

test('Ctrl+C ends an installation, and the next start makes a whole one', async () => {
  const { breakOff, run, done } = freshClone()
  await breakOff()
  expect(await run()).toBe('runs')
  expect(done()).toBe('ci rebuild build')
})

test('a build that was broken off is made again, also for the sources of the one before', async () => {
  const { at, breakOff, run, done } = freshClone()
  await run()
  renameSync(at('src'), at('before'))
  mkdirSync(at('src'))
  await breakOff()
  rmSync(at('src'), { recursive: true })
  renameSync(at('before'), at('src'))
  expect(await run()).toBe('runs')
  expect(done()).toBe('ci rebuild build build')
})

test('it builds for whatever may change the build, and for nothing else', async () => {
  const { at, run, done } = freshClone()
  const buildsAfter = async (change: () => void) => {
    change()
    await run()
    return done().match(/\bbuild/g)?.length
  }
  expect(await buildsAfter(() => {})).toBe(1)
  expect(await buildsAfter(() => writeFileSync(at('src/door.test.ts'), ''))).toBe(1)
  expect(await buildsAfter(() => writeFileSync(at('src/window.ts'), ''))).toBe(2)
  expect(await buildsAfter(() => utimesSync(at('src/window.ts'), 1, 1))).toBe(3)
  expect(await buildsAfter(() => rmSync(at('src/door.ts')))).toBe(4)
  expect(await buildsAfter(() => {})).toBe(4)
})

test('what it starts finds the person’s programs, not the tools of this checkout', async () => {
  const { at, run } = freshClone()
  await run()
  writeFileSync(at('dist/main.js'), 'console.log(process.env.PATH, process.env.INIT_CWD)')
  const own = [dirname(process.execPath), '/outer/npm/node-gyp-bin', '/usr/bin'].join(delimiter)
  vi.stubEnv('PATH', [at('node_modules/.bin'), '/npm/node-gyp-bin', own].join(delimiter))
  vi.stubEnv('INIT_CWD', at('.'))
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(await run()).toBe(`${own} undefined`)
})

test.each([
  ['18.20.4', false],
  ['20.18.3', false],
  ['20.19.0', true],
  ['21.7.3', false],
  ['22.11.0', false],
  ['22.12.0', true],
  ['24.0.0', true],
])('Node.js %s is new enough: %s', (version, expected) => {
  expect(isNewEnough(version)).toBe(expected)
})

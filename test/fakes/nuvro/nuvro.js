#!/usr/bin/env node
/**
 * Stands in for the product's command-line tool, in tests and when the application is tried out: NUVRO_CLI_BIN names
 * this file. Each family of commands is a file in commands/, found without a list, and keeps real files in the project.
 *
 * FAKE_NUVRO names a folder of the test's own (see `fakeNuvro.ts`): every call is written down there, and there is read
 * which commands fail, and how.
 */
import { appendFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { args, fail, readJson } from './tool.js'

const folder = process.env.FAKE_NUVRO

const families = readdirSync(new URL('commands', import.meta.url)).filter(file => file.endsWith('.js'))
const commands = {}
for (const file of families) Object.assign(commands, (await import(`./commands/${file}`)).commands)

/** How real tools fail. If a failure returns, the command still runs. */
const failures = {
  refuses: () => fail('the task store is locked by another process'),
  'is busy': () => fail('database is locked'),
  'does nothing': () => process.exit(0),
  crashes: () => process.kill(process.pid, 'SIGKILL'),
  /** Not even the polite signal ends it. */
  hangs: () => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0),
  /** Does its work, but never ends. */
  'hangs afterwards': () => setInterval(() => {}, 1000),
  'prints a banner': () => console.log('╭──────────╮\n│ { nuvro } │\n╰──────────╯'),
}

const name = [args.slice(0, 2).join(' '), args[0]].find(words => Object.hasOwn(commands, words))
if (folder) {
  const failure = readJson(join(folder, 'failures.json'))?.[name]
  // Before the call is noted, so that a test which waits for the call finds the tool hanging.
  if (failure === 'hangs') {
    process.on('SIGTERM', () => {})
    console.log('working')
  }
  const env = Object.fromEntries(Object.entries(process.env).filter(([key]) => key.startsWith('NUVRO_')))
  appendFileSync(
    join(folder, 'calls.jsonl'),
    `${JSON.stringify({ args, cwd: process.cwd(), env, pid: process.pid })}\n`,
  )
  failures[failure]?.()
}
const answers = folder && readJson(join(folder, 'answers.json'))
const canned = answers?.[args.slice(0, 3).join(' ')] ?? answers?.[args.slice(0, 2).join(' ')]
if (canned) {
  console.log(typeof canned.prints === 'string' ? canned.prints : JSON.stringify(canned.prints))
  process.exit(canned.status ?? 0)
}
if (!name) fail(`unknown command "${args.join(' ')}"`)
commands[name]()

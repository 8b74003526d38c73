#!/usr/bin/env node
// Every system program of the stand-in Mac is a link to this file. It notes its call in the link's folder, and answers
// what the test has laid there (fakeMac.ts), else as the program does when all is well.
import { spawn } from 'node:child_process'
import {
  appendFileSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { compileError } from './compile.js'
import { helperReply } from './desktop.js'

const [, link, ...args] = process.argv
const [folder, program] = [dirname(link), basename(link)]

const usual = {
  osascript: [{ when: 'CGEventGetLocation', stdout: '720,450\n' }],
  pmset: [{ when: 'batt', stdout: "Now drawing from 'AC Power'\n" }],
  sysctl: [{ when: 'machdep.cpu.brand_string', stdout: 'Apple M2 Pro\n' }],
}

const readsInput =
  ['pbcopy', 'nuvro-computer-helper'].includes(program) ||
  (['osascript', 'say'].includes(program) && (args.length === 0 || args.includes('-')))
const input = readsInput ? await text(process.stdin) : undefined
appendFileSync(join(folder, 'calls.jsonl'), `${JSON.stringify({ program, args, input })}\n`)

const file = join(folder, `${program}.answers.json`)
const answers = [
  ...(existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : []),
  ...(usual[program] ?? []),
]
const asked = [...args, input ?? ''].join(' ')
const fitting = answers.find(({ when = '' }) => asked.includes(when))
const unreadable = program === 'osascript' && compileError(args)
const answer = unreadable
  ? { stderr: unreadable, status: 1 }
  : fitting?.relay
    ? await (await fetch(fitting.relay, { method: 'POST', body: JSON.stringify(args) })).json()
    : fitting

// Written first, so a failed run leaves its file, too.
const out = args.indexOf('--out')
if (program === 'sips' && out > 0) copyFileSync(args[out - 1], args[out + 1])
if ([program, args[0]].includes('swiftc')) copyFileSync(args.at(-3), args.at(-1))
if (program === 'osacompile' && !answer?.status) writeApplet(args[args.indexOf('-o') + 1])

if (answer) {
  process.stdout.write(answer.stdout ?? '')
  process.stderr.write(answer.stderr ?? '')
  process.exitCode = answer.status ?? 0
  if (answer.hangs) setTimeout(() => {}, 120_000)
} else if (program === 'launchctl') launchd(args)
else if (program === 'sandbox-exec') runWithoutSandbox(args.slice(2))
else if (program === 'nuvro-computer-helper') console.log(JSON.stringify(helperReply(JSON.parse(input))))

/**
 * Keeps an agent as it was when loaded, in the folder `loaded`. Refuses a second one of the same label, and a disabled
 * one.
 */
function launchd([verb, target, file]) {
  const label = basename(file ?? target, '.plist')
  const [agent, disabled] = [join(folder, 'loaded', label), join(folder, 'disabled', label)]
  for (const path of [agent, disabled]) mkdirSync(dirname(path), { recursive: true })
  if (verb === 'disable') writeFileSync(disabled, '')
  else if (verb === 'enable') rmSync(disabled, { force: true })
  else if (verb === 'bootstrap') {
    if (existsSync(agent) || existsSync(disabled)) {
      console.error('Bootstrap failed: 5: Input/output error')
      process.exitCode = 5
    } else copyFileSync(file, agent)
  } else if (!existsSync(agent)) {
    console.error('Could not find service')
    process.exitCode = 113
  } else if (verb === 'bootout') rmSync(agent)
}

/** The bundle of a script that was saved as an application. */
function writeApplet(bundle) {
  mkdirSync(join(bundle, 'Contents/Resources'), { recursive: true })
  writeFileSync(join(bundle, 'Contents/Info.plist'), '')
}

/** The real one becomes the command, so that gets the signals, and its end ends this. No sandbox works in another. */
function runWithoutSandbox([command, ...rest]) {
  if (process.env.INSIDE_SANDBOX) {
    console.error('sandbox-exec: sandbox_apply: Operation not permitted')
    process.exit(71)
  }
  const child = spawn(command, rest, { stdio: 'inherit', env: { ...process.env, INSIDE_SANDBOX: '1' } })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
  child.on('exit', (status, signal) => {
    if (!signal) process.exit(status)
    process.removeAllListeners(signal)
    process.kill(process.pid, signal)
  })
}

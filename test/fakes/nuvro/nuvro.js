#!/usr/bin/env node
/**
 * Stands in for the product's command-line tool, in tests and when the application is tried out: NUVRO_CLI_BIN names
 * this file. An area that calls further commands adds them to the table below.
 *
 * FAKE_NUVRO names a folder of the test's own (see `fakeNuvro.ts`): every call is written down there, and there is read
 * which commands fail, and how.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { appendFileSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { basename, join } from 'node:path'

const args = process.argv.slice(2)
const folder = process.env.FAKE_NUVRO

const commands = {
  '--version': () => console.log('nuvro 2.10.0'),
  init,
  'skill list': () =>
    console.log('Skill  Version  Checks  Status\n-----  -----\nreview-pr  1.2.0  ok  ready'),
  integrations: () => console.log('  \u2705 Slack\n  \u274c Notion'),
  'calendar today': () => console.log('No events today'),
  'task new': newTask,
  ...Object.fromEntries(
    ['page', 'show', 'current', 'queue', 'ls', 'list', 'status', 'search'].map(verb => [
      `task ${verb}`,
      showTask,
    ]),
  ),
  gm: () => console.log('Usage:\n  nuvro gm phone   the orb of this project, on a link'),
  'gm phone': servePhone,
  scout: () => console.log(`${args.at(-1)}\nThe project has: ${readdirSync('.').join(', ')}`),
}

/** How real tools fail. What comes back from here goes on as if nothing were wrong. */
const failures = {
  refuses() {
    console.error('nuvro: the task store is locked by another process')
    process.exit(1)
  },
  'does nothing': () => process.exit(0),
  crashes: () => process.kill(process.pid, 'SIGKILL'),
  /** Not even the polite signal ends it. */
  hangs() {
    process.on('SIGTERM', () => {})
    console.log('working')
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0)
  },
  /** Its work is done, but it doesn't end. */
  'hangs afterwards': () => setInterval(() => {}, 1000),
  'prints a banner': () => console.log('╭──────────╮\n│ { nuvro } │\n╰──────────╯'),
}

const name = [args.slice(0, 2).join(' '), args[0]].find(words => Object.hasOwn(commands, words))
if (folder) {
  const env = Object.fromEntries(Object.entries(process.env).filter(([key]) => key.startsWith('NUVRO_')))
  appendFileSync(join(folder, 'calls.jsonl'), `${JSON.stringify({ args, cwd: process.cwd(), env })}\n`)
  failures[readJson(join(folder, 'failures.json'))?.[name]]?.()
}
if (!name) {
  console.error(`nuvro: unknown command "${args.join(' ')}"`)
  process.exit(1)
}
commands[name]()

function init() {
  mkdirSync('nuvro', { recursive: true })
  writeFileSync('nuvro/nuvro.md', '# Made by the command-line tool\n')
  writeFileSync('nuvro/MAP.md', `# Project Map\n\n${readdirSync('.').join('\n')}\n`)
}

/** The real tool keeps its tasks elsewhere and writes this file for others to read. */
function readTasks() {
  return readJson('.nuvro/state/tasks.projection.json')?.tasks ?? []
}

function newTask() {
  const [title, ...options] = args.slice(2)
  const tag = options[options.indexOf('--tag') + 1]
  const task = {
    id: randomUUID(),
    title,
    status: 'open',
    tag: options.includes('--tag') ? tag : null,
    current_version: 1,
    messages: [],
    events: [],
  }
  const projection = projectionOf([task, ...readTasks()])
  mkdirSync('.nuvro/state', { recursive: true })
  writeFileSync('.nuvro/state/tasks.projection.json', JSON.stringify(projection, null, 2))
  print({ task_id: task.id, task, projection })
}

function showTask() {
  const tasks = readTasks()
  const task = tasks.find(({ id }) => id === args[2]) ?? tasks[0]
  print({ task_id: task?.id ?? null, task: task ?? null, projection: projectionOf(tasks) })
}

function projectionOf(tasks) {
  const schema = 'nuvro.task_projection.v1'
  return { schema, generated_at: new Date().toISOString(), workspace_root: process.cwd(), tasks }
}

/** Serves the project's orb until it is told to end. */
function servePhone() {
  const key = randomBytes(32).toString('base64url')
  const workspace = args[args.indexOf('--workspace') + 1]
  const server = createServer(({ url, headers }, response) => {
    const isOwner = headers['x-gm-token'] === key || url === `/?t=${key}`
    response.writeHead(isOwner ? 200 : 403, { 'content-type': 'application/json' })
    response.end(JSON.stringify(isOwner ? { workspace_name: basename(workspace) } : {}))
  })
  server.listen(0, '127.0.0.1', () => console.log(`http://127.0.0.1:${server.address().port}/?t=${key}`))
}

function print(result) {
  console.log(JSON.stringify(result, null, 2))
}

function readJson(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : undefined
}

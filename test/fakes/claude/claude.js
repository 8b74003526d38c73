#!/usr/bin/env node
/**
 * Stands in for Claude Code, in tests and when the application is tried out: TARQUEN_CLAUDE_BIN names this file. It
 * prints what the real program prints (2.1), as far as anybody reads it.
 *
 * A message that begins with one of the behaviours below, such as "sleeps", gets it; every other message gets an answer.
 * FAKE_CLAUDE names a folder of the test's own (see `fakeClaude.ts`), in which every start is written down.
 */
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { appendFileSync, existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { text } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { ambientReplies } from '../ambient/replies.js'
import { isSignedIn, signIn } from '../engineSignIn.js'
import { REVIEW_PROMPT, reviewFix } from '../fixWork.js'
import { ORB_PROMPT, orbThought } from '../orbThought.js'
import { meetFirst, TICK_PROMPT, workOneTick } from '../teammateWork.js'
import { obeySettingsOf } from './folderSettings.js'

const args = process.argv.slice(2)
const optionOf = option => (args.includes(option) ? args[args.indexOf(option) + 1] : undefined)
const session_id = optionOf('--resume') ?? randomUUID()
const model = optionOf('--model') ?? 'claude-opus-5-5'
const forEver = new Promise(() => {})
let toolCalls = 0

const behaviours = {
  ...ambientReplies({ stream: answer, print: console.log, sleeps }),
  /** Works on it for ever. */
  sleeps,
  /** These two are for the built-in self-tests. */
  'start a long local turn': sleeps,
  'continue the saved Claude session': () => answer('resume smoke complete'),
  /** Sleeps, even after a polite signal. */
  'does not listen'() {
    process.on('SIGTERM', () => {})
    return sleeps()
  },
  /** Works with programs of its own: one in its process group, one that leads another. */
  'starts helpers'() {
    const run = [
      '-e',
      "process.on('SIGTERM', () => {}); setInterval(() => {}, 1000)",
      process.env.FAKE_CLAUDE,
    ]
    spawn(process.execPath, run, { stdio: 'inherit' })
    spawn(process.execPath, run, { stdio: 'ignore', detached: true })
    process.on('SIGTERM', () => {})
    return sleeps()
  },
  /** Answers, and leaves a program behind that holds its output open. */
  'leaves a server running'() {
    const server = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 5000)'], { stdio: 'inherit' })
    server.unref()
    answer('It runs.')
  },
  /** So many words, 2,000 a second, and then what time it is. */
  async streams(count) {
    begin()
    piece({ type: 'content_block_start', index: 0, content_block: { type: 'text', text: '' } })
    const began = Date.now()
    for (let said = 0; said < count; said++) {
      while (said >= (Date.now() - began) * 2) await pause(1)
      say(`word${said} `)
    }
    say(String(Date.now()))
    piece({ type: 'content_block_stop', index: 0 })
    result({ result: 'Told.' })
  },
  /** Writes one row after another, until the test calls `enough`. */
  async 'walks the rows'() {
    begin()
    piece({ type: 'content_block_start', index: 0, content_block: { type: 'text', text: '' } })
    for (let row = 1; !existsSync(join(process.env.FAKE_CLAUDE, 'enough')); row++) {
      say(`Row ${row} stands well.\n\n`)
      await pause(row < 60 ? 1 : 100)
    }
    piece({ type: 'content_block_stop', index: 0 })
    result({ result: 'Told.' })
  },
  /** Looks around, then reports word by word, without an end. */
  'works on'() {
    begin()
    callTool('Read', { file_path: 'notes.md' }, 'Water on Mondays.')
    callTool('Grep', { pattern: 'vines' }, 'notes.md:3')
    piece({ type: 'content_block_start', index: 0, content_block: { type: 'text', text: '' } })
    say('So it went')
    setInterval(say, 50, ' and went')
    return forEver
  },
  /** Like in plan mode. */
  'proposes a plan'() {
    begin()
    callTool('ExitPlanMode', { plan: '# The beds\n\n1. **Dig**\n2. Sow' }, 'The person decides.')
    result({ result: 'Shall I?' })
  },
  'uses a tool'() {
    begin()
    write('It greets you.')
    callTool('Bash', { command: 'echo hi' }, 'hi')
    write('I ran it.')
    result({ result: 'I ran it.' })
  },
  /** Opens the address that follows, or the demo's site, with the tool server that it was given. */
  async browses(_count, message) {
    begin()
    const url = /http\S+/.exec(message.split('\n')[0])?.[0] ?? 'http://127.0.0.1:47613'
    result({ result: `I opened it. ${await callToolServer('browser_open', { url })}` })
  },
  /** "hands basil: Count the seeds" gives that work to a teammate. */
  async 'hands '(_count, message) {
    begin()
    const [, to, ask] = /^\s*hands ([\w-]+):? *(.*)/.exec(message) ?? []
    result({ result: await callToolServer('team_handoff', { to, ask }) })
  },
  async [TICK_PROMPT](_count, message) {
    answer(await workOneTick(message, () => {}))
  },
  [REVIEW_PROMPT]: (_count, message) => answer(reviewFix(message)),
  [ORB_PROMPT]: (_count, message) => answer(orbThought(message)),
  /** Charts the numbers that the person listed, or the scores among the data that come with the request. */
  'You generate a data visualization'(_count, message) {
    const scores = [...message.matchAll(/^Domain (\S+): AEO score (\d+)/gm)]
    const listed = /The user asked: "[^"]*: ([\d, ]+)"/.exec(message)?.[1].split(',')
    const points =
      listed?.map((value, index) => ({ label: `${index + 1}`, value: Number(value) })) ??
      scores.map(([, label, value]) => ({ label, value }))
    const chart = {
      type: 'chart',
      kind: listed ? 'bar' : 'donut',
      title: 'As you asked',
      series: [{ points }],
    }
    const nothing = { type: 'note', text: 'The data cannot answer that.' }
    answer(JSON.stringify({ entry: [points.length > 0 ? chart : nothing] }))
  },
  /** Like the orb. Asked to "wait", it answers once the test calls `enough`. */
  async 'You are Dovuvuru'(_count, message) {
    const waits = process.env.FAKE_CLAUDE && /^wait$/m.test(message)
    while (waits && !existsSync(join(process.env.FAKE_CLAUDE, 'enough'))) await pause(50)
    answer(
      'The **watering plan** matters most today. It only lacks a run of `npm test`. Want me to finish it?\n\n' +
        'OPTIONS: ["ship it","wait"]',
    )
  },
  /** A character arrives in two halves, and the last line without its break. */
  'writes in pieces'() {
    const bytes = Buffer.from(JSON.stringify({ type: 'result', result: 'Grüße' }))
    const half = bytes.indexOf(0xc3) + 1
    process.stdout.write(bytes.subarray(0, half))
    setTimeout(() => process.stdout.write(bytes.subarray(half)), 50)
  },
  /** Answers when the network is back. */
  'loses the network'() {
    print({ type: 'system', subtype: 'api_retry', attempt: 4, error_status: null })
    answer('It is back.')
  },
  /** Stays after its answer until the server ends, and then tells of that. */
  'starts a server'() {
    const tellTasks = tasks => print({ type: 'system', subtype: 'background_tasks_changed', tasks })
    begin()
    tellTasks([{ task_type: 'local_bash', description: 'npm run dev' }])
    callTool('Bash', { command: 'npm run dev', run_in_background: true }, 'Command running in background')
    result({ result: 'It runs.' })
    tellTasks([])
    answer('It has ended.')
  },
  /** Its model service refuses the request. */
  'is refused'() {
    begin()
    result({
      is_error: true,
      api_error_status: 529,
      terminal_reason: 'api_error',
      result: 'API Error: 529 Overloaded',
    })
    process.exitCode = 1
  },
  'is signed out'() {
    begin()
    result({ is_error: true, terminal_reason: 'api_error', result: 'Not logged in · Please run /login' })
    process.exitCode = 1
  },
  /** Exits with 0, like older versions. */
  'fails quietly'() {
    begin()
    result({ is_error: true, result: 'API Error: 500 Internal server error' })
  },
  crashes() {
    process.stderr.write('TypeError: undefined is not a function\n    at file.js:1\n')
    process.exit(1)
  },
}

const environment = Object.fromEntries(
  Object.entries(process.env).filter(([name]) => /^(ANTHROPIC|CLAUDE|TARQUEN_CLAUDE)_/.test(name)),
)

if (args.includes('-p'))
  obeySettingsOf(process.cwd(), {
    sources: optionOf('--setting-sources'),
    ownServersOnly: args.includes('--strict-mcp-config'),
    safeMode: args.includes('--safe-mode'),
  })

if (args[0] === '--version') {
  console.log('2.1.358 (Claude Code)')
} else if (args[0] === 'auth' && args[1] === 'login') {
  note({})
  await signIn('Opening your browser. If it stays shut, visit https://sign-in.example/claude')
} else if (args[0] === 'auth') {
  const loggedIn = !process.env.FAKE_CLAUDE_SIGNED_OUT && isSignedIn()
  const plan = loggedIn && { apiProvider: 'firstParty', subscriptionType: 'max' }
  console.log(JSON.stringify({ loggedIn, authMethod: loggedIn ? 'claude.ai' : 'none', ...plan }, null, 2))
  process.exitCode = loggedIn ? 0 : 1
} else if (session_id === process.env.FAKE_CLAUDE_LOST_SESSION) {
  note({})
  const complaint = `No conversation found with session ID: ${session_id}`
  // Older ones only complain.
  if (!process.env.FAKE_CLAUDE_OLDER)
    result({ subtype: 'error_during_execution', is_error: true, errors: [complaint] })
  console.error(complaint)
  process.exitCode = 1
} else if (optionOf('--input-format') === 'stream-json') {
  note({})
  converse()
} else {
  const isGiven = args[1] !== undefined && !args[1].startsWith('-')
  const message = isGiven ? args[1] : await text(process.stdin)
  note({ message })
  // In a talk, the person's words come last, after their name.
  react(
    args.includes('--safe-mode') && !message.startsWith(REVIEW_PROMPT)
      ? message
          .split('\n\n')
          .at(-1)
          .replace(/^.*?: /, '')
      : message,
  )
}

/** Words that come during an answer wait for its end, and get one answer together. */
async function converse() {
  const waiting = []
  const input = createInterface({ input: process.stdin }).on('line', line => {
    const { uuid, message } = JSON.parse(line)
    const [{ text }] = message.content
    note({ message: text })
    waiting.push({ uuid, text })
    tellOf(uuid, 'queued')
  })
  if (optionOf('--resume') && process.env.FAKE_CLAUDE_LOST_SERVER) {
    await once(input, 'line')
    result({ result: '', num_turns: 0 })
  }
  for (;;) {
    if (waiting.length === 0) await once(input, 'line')
    const messages = waiting.splice(0)
    for (const { uuid } of messages) tellOf(uuid, 'started')
    await react(...messages.map(({ text }) => text))
    for (const { uuid } of messages) tellOf(uuid, 'completed')
  }
}

/** Only newer versions. */
function tellOf(command_uuid, state) {
  if (!process.env.FAKE_CLAUDE_OLDER) print({ type: 'command_lifecycle', command_uuid, state })
}

function react(...prompts) {
  // The person's words come last.
  const messages = prompts.map(prompt => prompt.split('\n\n---\n\n').at(-1))
  const [message] = messages
  const [, oneOnOne] = /the human on the team, now says: "(.*)"/.exec(message) ?? []
  if (oneOnOne) return talkAsTeammate(oneOnOne)
  const name = Object.keys(behaviours).find(words => message.trimStart().startsWith(words))
  const [, detail] = /^\s*\S+ (\d+)/.exec(message) ?? []
  if (name) return behaviours[name](detail, message)
  answer(
    meetFirst(prompts[0]) ?? `You said: ${messages.map(words => words.trim().split('\n')[0]).join(', ')}`,
  )
}

/** In a campaign's one-on-one, what begins with "Always" or "Never" is taken as direction. */
function talkAsTeammate(words) {
  if (Object.hasOwn(behaviours, words)) return behaviours[words]()
  const isDirection = /^(always|never)\b/i.test(words)
  answer(isDirection ? `Understood.\nRULE: ${words}` : 'We are getting there. **One thing** at a time.')
}

function answer(words) {
  begin()
  write(words)
  result({ result: words })
}

/** Writes one message. A turn may have several, and its result is the last. */
function write(words) {
  piece({ type: 'content_block_start', index: 0, content_block: { type: 'text', text: '' } })
  say(words)
  piece({ type: 'content_block_stop', index: 0 })
  print({ type: 'assistant', message: { role: 'assistant', content: [{ type: 'text', text: words }] } })
}

function begin() {
  print({
    type: 'system',
    subtype: 'init',
    cwd: process.cwd(),
    model,
    slash_commands: ['compact'],
    skills: [],
    ...(optionOf('--tools') === '' && { tools: [], mcp_servers: [] }),
  })
}

function callTool(name, input, content) {
  const id = `toolu_${++toolCalls}`
  const call = { type: 'tool_use', id, name, input }
  print({ type: 'assistant', message: { role: 'assistant', content: [call] } })
  const answer = { type: 'tool_result', tool_use_id: id, content, is_error: false }
  print({ type: 'user', message: { role: 'user', content: [answer] } })
}

/** Answers the first line of the tool's result. */
async function callToolServer(name, input) {
  const { connectToolServer, toolServerOf } = await import('../acp/toolClient.js')
  const tools = await connectToolServer(toolServerOf(args))
  const [{ text }] = (await tools.callTool({ name, arguments: input })).content
  await tools.close()
  callTool(`mcp__nuvro-browser__${name}`, input, text)
  return text.split('\n')[0]
}

function sleeps() {
  begin()
  setInterval(() => {}, 1000)
  return forEver
}

function piece(event) {
  if (args.includes('--include-partial-messages'))
    print({ type: 'stream_event', event, parent_tool_use_id: null })
}

function say(text) {
  piece({ type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text } })
}

function result(fields) {
  print({
    type: 'result',
    subtype: 'success',
    is_error: false,
    api_error_status: null,
    terminal_reason: 'completed',
    total_cost_usd: 0.01,
    duration_ms: 5,
    ...fields,
  })
}

function print(event) {
  const line = { ...event, session_id }
  if (optionOf('--output-format') !== 'json') console.log(JSON.stringify(line))
  // In the person's verbose mode the output is a list, unless a run turns that off.
  else if (event.type === 'result')
    console.log(JSON.stringify(optionOf('--settings')?.includes('"verbose":false') ? line : [line]))
}

function note(call) {
  if (!process.env.FAKE_CLAUDE) return
  const line = { pid: process.pid, args, cwd: process.cwd(), env: environment, ...call }
  appendFileSync(join(process.env.FAKE_CLAUDE, 'calls.jsonl'), `${JSON.stringify(line)}\n`)
  // For a built-in self-test that reads its turn's message.
  const capture = process.env.FAKE_CLAUDE_CAPTURE
  if (capture && call.message) writeFileSync(capture, JSON.stringify(line))
}

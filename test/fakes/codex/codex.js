#!/usr/bin/env node
/**
 * Stands in for Codex, in tests and when the application is tried out: TARQUEN_CODEX_BIN names this file. Its app server
 * answers and tells what the real one does (0.177), as far as anybody reads it.
 *
 * A message that begins with one of the behaviours below, such as "sleeps", gets it; every other message gets an answer.
 * FAKE_CODEX names a folder of the test's own (see `fakeCodex.ts`): there every message to the server is written down,
 * and there are the threads that a later server can resume.
 */
import { randomUUID } from 'node:crypto'
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { text } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { DEEP_PROMPT, deepReply } from '../ambient/replies.js'
import { isSignedIn, signIn } from '../engineSignIn.js'
import { buildFix, FIX_PROMPT } from '../fixWork.js'
import { TICK_PROMPT, workOneTick } from '../teammateWork.js'

const args = process.argv.slice(2)
const folder = process.env.FAKE_CODEX
const words = args.join(' ')

if (words === '--version') {
  console.log('codex-cli 0.177.3')
} else if (words === 'login status') {
  const status = process.env.FAKE_CODEX_LOGIN ?? (isSignedIn() ? 'Logged in using ChatGPT' : 'Not logged in')
  console.error(status)
  process.exitCode = status.startsWith('Not') ? 1 : 0
} else if (args[0] === 'login') {
  note({ method: 'login', params: { args, codexHome: process.env.CODEX_HOME } })
  await signIn('Open https://sign-in.example/device and enter the code ABCD-1234')
} else if (words === 'app-server --help') {
  console.log('[experimental] Run the app server or related tooling')
} else if (args[0] === 'app-server') {
  await serve()
} else if (args.includes('exec')) {
  await execute(args.at(-1) === '-' ? await text(process.stdin) : '')
}

async function execute(prompt) {
  if (prompt.startsWith(DEEP_PROMPT)) return writeFileSync(args[args.indexOf('-o') + 1], deepReply(prompt))
  if (!prompt.startsWith(TICK_PROMPT)) return writeFileSync('IMPROVED.md', 'A small improvement.\n')
  const words = await workOneTick(prompt, step =>
    print({ type: 'item.started', item: { type: step.path ? 'file_change' : 'command_execution', ...step } }),
  )
  print({ type: 'item.completed', item: { type: 'agent_message', text: words } })
  print({ type: 'turn.completed', usage: { input_tokens: 900, cached_input_tokens: 0, output_tokens: 60 } })
}

async function serve() {
  /** The running turn of each thread. */
  const turns = new Map()
  const helpers = new Map()
  const waiting = new Map()
  let questions = 0

  const requests = {
    initialize: () => ({ userAgent: 'nuvro-desktop/0.177.3 (stand-in)' }),
    initialized() {},
    /** Two pages. With FAKE_CODEX_CURSOR, every page leads to that one. */
    'model/list': ({ cursor }) => ({
      data: cursor
        ? [{ id: 'gpt-6-luna', model: 'gpt-6-luna', displayName: 'GPT-6 Luna', serviceTiers: [] }]
        : [
            { id: 'codex-auto-review', model: 'codex-auto-review', isDefault: true },
            { id: 'gpt-6-astra', model: 'gpt-6-astra', displayName: 'GPT-6 Astra' },
            {
              id: 'mini',
              model: 'codex-mini',
              displayName: ' Codex Mini ',
              isDefault: true,
              supportedReasoningEfforts: [{ reasoningEffort: 'low' }, { reasoningEffort: 'high' }],
              serviceTiers: [{ id: 'priority' }],
            },
          ],
      nextCursor: process.env.FAKE_CODEX_CURSOR ?? (cursor ? null : 'page-2'),
    }),
    'thread/start': ({ cwd, model }) => openThread(randomUUID(), cwd, model),
    'thread/resume'({ threadId, cwd, model }) {
      if (!existsSync(threadFile(threadId))) throw new Error(`no rollout found for thread id ${threadId}`)
      if (isHeldElsewhere(threadId)) throw new Error(`thread ${threadId} already has an active writer`)
      const { thread, ...facts } = openThread(threadId, cwd, model)
      return { thread: { ...thread, turns: turnsOf(threadId) }, ...facts }
    },
    'thread/fork': ({ cwd, model }) => openThread(randomUUID(), cwd, model),
    'skills/list': ({ cwds }) => ({
      data: [
        {
          cwd: cwds[0],
          skills: [
            { name: ' tidy ', enabled: true },
            { name: 'imagegen', enabled: true },
            { name: 'off', enabled: false },
          ],
        },
      ],
    }),
    'turn/start'({ threadId, input }) {
      // The person's words come last.
      const message = input[0].text.split('\n\n---\n\n').at(-1)
      const turn = { id: randomUUID(), threadId, message, steered: [] }
      // The answer comes before the turn, which can then be interrupted.
      setTimeout(run, 20, turn)
      return { turn: { id: turn.id, status: 'inProgress' } }
    },
    'turn/interrupt'({ threadId, turnId }) {
      const turn = turns.get(threadId)
      if (turn?.id !== turnId) throw new Error('no active turn to interrupt')
      if (turn.message.startsWith('does not listen')) return undefined
      setImmediate(end, turn, { status: 'interrupted' })
      return {}
    },
    'turn/steer'({ threadId, expectedTurnId, input }) {
      const turn = turns.get(threadId)
      if (turn?.id !== expectedTurnId) throw new Error('no active turn to steer')
      turn.steered.push(input[0].text)
      return { turnId: turn.id }
    },
    'thread/goal/set': ({ threadId, status }) => ({ goal: setGoal(threadId, status) }),
    'thread/read': ({ threadId }) => ({ thread: helpers.get(threadId) }),
    'thread/items/list': () => ({ data: [] }),
  }

  const behaviours = {
    /** Works on it for ever. */
    sleeps: turn => say(turn, 'Zzz '),
    /** Like `sleeps`, but never confirms an interruption. */
    'does not listen': turn => say(turn, 'La la '),
    /** That many words, 2,000 a second, and then the time. */
    async streams(turn) {
      const count = Number(/\d+/.exec(turn.message)[0])
      const began = Date.now()
      for (let said = 0; said < count; said++) {
        while (said >= (Date.now() - began) * 2) await pause(1)
        say(turn, `word${said} `)
      }
      say(turn, String(Date.now()))
      end(turn)
    },
    thinks(turn) {
      const itemId = 'rs_1'
      tell('item/started', turn, { item: { type: 'reasoning', id: itemId, summary: [] } })
      for (const [summaryIndex, delta] of ['Hm.', 'Aha.'].entries()) {
        tell('item/reasoning/summaryPartAdded', turn, { itemId, summaryIndex })
        tell('item/reasoning/summaryTextDelta', turn, { itemId, summaryIndex, delta })
      }
      answer(turn, 'Thought about it.')
    },
    /** Asks before it runs a command. */
    async 'runs '(turn) {
      const command = turn.message.split('\n')[0].slice('runs '.length)
      const item = { type: 'commandExecution', id: 'call_1', command, cwd: process.cwd() }
      tell('item/started', turn, { item: { ...item, status: 'inProgress' } })
      const { decision } = await ask('item/commandExecution/requestApproval', {
        kind: 'command',
        threadId: turn.threadId,
        turnId: turn.id,
        itemId: item.id,
        command,
        cwd: item.cwd,
        availableDecisions: ['accept', 'cancel'],
      })
      const outcome =
        decision === 'accept'
          ? { status: 'completed', aggregatedOutput: 'done\n', exitCode: 0 }
          : { status: 'declined', aggregatedOutput: null, exitCode: null }
      tell('item/completed', turn, { item: { ...item, ...outcome } })
      answer(turn, `You said ${decision}.`)
    },
    /** Its model service refuses the request. */
    'is refused'(turn) {
      const message = 'unexpected status 401 Unauthorized: Incorrect API key provided'
      tell('error', turn, { error: { message }, willRetry: false })
      end(turn, { status: 'failed', error: { message } })
    },
    /** Like older versions. */
    'fails the old way': turn => {
      turns.delete(turn.threadId)
      tell('turn/failed', turn, { error: { message: 'stream disconnected' } })
    },
    crashes() {
      console.error('thread main panicked')
      process.exit(101)
    },
    /** Starts a helper, which goes on after the turn until the test lets it finish. */
    async 'gets help'(turn) {
      const id = randomUUID()
      helpers.set(id, { id, status: { type: 'active', activeFlags: [] } })
      const call = { type: 'collabAgentToolCall', id: 'call_2', tool: 'spawnAgent', prompt: 'Look around' }
      const item = { ...call, senderThreadId: turn.threadId, receiverThreadIds: [id], status: 'completed' }
      tell('item/completed', turn, { item: { ...item, agentsStates: { [id]: { status: 'pendingInit' } } } })
      const helper = { id: randomUUID(), threadId: id }
      print({ method: 'turn/started', params: { threadId: id, turn: { id: helper.id } } })
      say(helper, 'The helper talks. ')
      answer(turn, 'Helped.')
      while (!existsSync(join(folder, 'finish'))) await pause(20)
      helpers.set(id, { id, status: { type: 'idle' } })
      end(helper)
    },
    [FIX_PROMPT]: async turn => answer(turn, await buildFix(turn.message, process.cwd())),
    /** A task that the Commander has handed over. */
    'Selected Team member: dozadur-irerod': turn =>
      answer(turn, 'Done: the change is made.\nExact proof: 3 tests passed\nDecision: next'),
    /** Reaches its goal soon after the answer. */
    'has a goal'(turn) {
      setGoal(turn.threadId, 'active')
      answer(turn, 'On it.')
      setGoal(turn.threadId, 'complete')
    },
    /** Goes on after the answer, in a turn of its own: "pursues a goal: runs ls", or without an end. */
    'pursues a goal'(turn) {
      const [, message = 'sleeps'] = /^pursues a goal: (.+)/.exec(turn.message) ?? []
      setGoal(turn.threadId, 'active')
      answer(turn, 'On it.')
      run({ id: randomUUID(), threadId: turn.threadId, message })
    },
    /** A step that ends after the reply. */
    async 'leaves a server running'(turn) {
      const item = { type: 'commandExecution', id: 'call_3', command: 'npm start', cwd: process.cwd() }
      tell('item/started', turn, { item: { ...item, status: 'inProgress' } })
      answer(turn, 'It runs.')
      await pause(50)
      tell('item/completed', turn, { item: { ...item, status: 'completed', exitCode: 0 } })
    },
  }

  function run(turn) {
    turns.set(turn.threadId, turn)
    tell('turn/started', turn, { turn: { id: turn.id, status: 'inProgress' } })
    const name = Object.keys(behaviours).find(words => turn.message.startsWith(words))
    const laidDown = laidDownAnswer(turn.message)
    if (laidDown) answer(turn, laidDown)
    else if (name) behaviours[name](turn)
    else answer(turn, `You said: ${turn.message.split('\n')[0]}`)
  }

  function openThread(id, cwd, model) {
    if (folder) writeFileSync(threadFile(id), String(process.pid))
    return { thread: { id, status: { type: 'idle' }, cwd }, model, cwd }
  }

  function answer(turn, text) {
    const item = { type: 'agentMessage', id: 'msg_1', text: '', phase: null }
    tell('item/started', turn, { item })
    for (const delta of text.split(/(?<= )/)) say(turn, delta)
    tell('item/completed', turn, { item: { ...item, text, phase: 'final_answer' } })
    end(turn)
  }

  function setGoal(threadId, status) {
    const goal = { threadId, objective: 'Ship it', tokenBudget: null, createdAt: 1, updatedAt: 2, status }
    print({ method: 'thread/goal/updated', params: { threadId, turnId: null, goal } })
    return goal
  }

  function say(turn, delta) {
    tell('item/agentMessage/delta', turn, { itemId: 'msg_1', delta })
  }

  function end(turn, outcome = { status: 'completed' }) {
    turns.delete(turn.threadId)
    tell('turn/completed', turn, { turn: { id: turn.id, error: null, durationMs: 5, ...outcome } })
  }

  function tell(method, { threadId, id }, params) {
    print({ method, params: { threadId, turnId: id, ...params }, emittedAtMs: Date.now() })
  }

  /** The server's own requests are numbered from 0. */
  function ask(method, params) {
    const id = questions++
    print({ method, id, params })
    return new Promise(resolve => waiting.set(id, resolve))
  }

  note({ method: 'start', params: { args, cwd: process.cwd(), codexHome: process.env.CODEX_HOME } })
  for await (const line of createInterface({ input: process.stdin })) {
    const message = JSON.parse(line)
    note(message)
    const { id, method, params, result } = message
    if (!method) {
      waiting.get(id)?.(result ?? {})
      continue
    }
    try {
      const answer = requests[method](params)
      if (answer) print({ id, result: answer })
    } catch (error) {
      print({ id, error: { code: -32600, message: error.message } })
    }
  }
}

function laidDownAnswer(message) {
  const file = folder && join(folder, 'answers.json')
  const answers = file && existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
  return Object.entries(answers).find(([words]) => message.includes(words))?.[1]
}

/** Only one of several servers may write to a thread. */
function isHeldElsewhere(id) {
  const writer = Number(readFileSync(threadFile(id), 'utf8'))
  try {
    return writer !== process.pid && process.kill(writer, 0)
  } catch {
    return false
  }
}

/** What the person has said there, to any server. */
function turnsOf(id) {
  const messages = readFileSync(join(folder, 'messages.jsonl'), 'utf8').trim().split('\n')
  return messages
    .map(line => JSON.parse(line))
    .filter(({ method, params }) => method === 'turn/start' && params.threadId === id)
    .map(({ params }) => ({ items: [{ type: 'userMessage', content: params.input }] }))
}

function threadFile(id) {
  mkdirSync(join(folder, 'threads'), { recursive: true })
  return join(folder, 'threads', id)
}

function print(message) {
  process.stdout.write(`${JSON.stringify(message)}\n`)
}

function note(message) {
  if (folder)
    appendFileSync(join(folder, 'messages.jsonl'), `${JSON.stringify({ pid: process.pid, ...message })}\n`)
}

#!/usr/bin/env node
/**
 * Stands in for every agent that speaks the Agent Client Protocol, Devin and Antigravity among them. It is written on the
 * protocol's own library, which refuses what a client gets wrong.
 *
 * A message that begins with one of the behaviours below gets it; every other message gets an answer. FAKE_ACP names a
 * folder of the test's own (see `fakeAcp.ts`): there every request is written down, and there are the sessions that a
 * later process can load. FAKE_ACP_QUIRK makes it another kind of agent.
 */
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { appendFileSync, existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable, Writable } from 'node:stream'
import { setTimeout as pause } from 'node:timers/promises'
import { agent, ndJsonStream, PROTOCOL_VERSION, RequestError } from '@agentclientprotocol/sdk'
import { obeySettingsOf } from '../claude/folderSettings.js'
import { TICK_PROMPT, workOneTick } from '../teammateWork.js'

const { FAKE_ACP: folder = join(tmpdir(), 'fake-acp'), FAKE_ACP_QUIRK: quirk } = process.env
const args = process.argv.slice(2)
const never = new Promise(() => {})
mkdirSync(folder, { recursive: true })

if (quirk === 'signed out' || args.some(arg => arg.endsWith('@6.6.6'))) {
  console.error('Not logged in')
  process.exit(1)
}

const settings = { mode: 'default', model: 'sonnet', effort: 'medium' }
const choices = {
  mode: { default: 'Default', bypassPermissions: 'Bypass' },
  model: { sonnet: 'Sonnet 5.5', opus: 'Opus 5.5', fable: 'Fable 5.1', haiku: 'Haiku 5.5' },
  effort: { low: 'Low', medium: 'Medium', high: 'High', xhigh: 'XHigh', max: 'Max' },
}
const configOptions = () =>
  Object.entries(settings).map(([id, currentValue]) => {
    const options = Object.entries(choices[id]).map(([value, name]) => ({ value, name }))
    return { id, name: id, type: 'select', currentValue, options }
  })

let toolServers = []

const requests = {
  initialize: () =>
    quirk === 'hangs at start'
      ? never
      : { protocolVersion: PROTOCOL_VERSION, agentCapabilities: { loadSession: quirk !== 'forgets' } },
  'session/new'({ cwd, mcpServers, _meta }) {
    const { settingSources, strictMcpConfig } = _meta?.claudeCode?.options ?? { settingSources: [] }
    obeySettingsOf(cwd, {
      sources: settingSources?.join(),
      ownServersOnly: !_meta?.claudeCode || strictMcpConfig,
    })
    toolServers = mcpServers
    const sessionId = randomUUID()
    writeFileSync(join(folder, sessionId), '')
    return { sessionId, configOptions: configOptions() }
  },
  /** Repeats the conversation, but not the id. */
  async 'session/load'({ sessionId, mcpServers }, client) {
    toolServers = mcpServers
    if (!existsSync(join(folder, sessionId))) throw RequestError.resourceNotFound(sessionId)
    await turnOf(sessionId, client).say('What was said long ago.')
    return { configOptions: configOptions() }
  },
  'session/set_mode': () => ({}),
  'session/set_config_option'({ configId, value }) {
    const family = /^claude-([a-z]+)/.exec(value)?.[1] ?? value
    if (choices[configId]?.[family]) settings[configId] = family
    return { configOptions: configOptions() }
  },
  async 'session/prompt'({ sessionId, prompt }, client) {
    const words = prompt[0].text
      .split('\n---\n')
      .at(-1)
      .replace(/^\[This project lives.*\]/, '')
      .trim()
    const turn = turnOf(sessionId, client)
    const behaviour = Object.entries(behaviours).find(([beginning]) => words.startsWith(beginning))?.[1]
    await (behaviour ? behaviour(turn, words) : turn.say(`You said: ${words}`))
    return { stopReason: { 'gives up': 'cancelled', 'talks for ever': 'max_tokens' }[words] ?? 'end_turn' }
  },
}

const behaviours = {
  async works({ tell, say }) {
    await tell({ sessionUpdate: 'agent_thought_chunk', content: { type: 'text', text: 'Let me look.' } })
    const call = {
      toolCallId: 'call-1',
      title: 'List the files',
      kind: 'execute',
      rawInput: { command: 'ls' },
    }
    await tell({ sessionUpdate: 'tool_call', ...call, status: 'pending' })
    const content = [{ type: 'content', content: { type: 'text', text: 'README.md' } }]
    await tell({ sessionUpdate: 'tool_call_update', toolCallId: 'call-1', status: 'completed', content })
    await say('There is one file.')
  },
  async [TICK_PROMPT]({ tell, say }, prompt) {
    let calls = 0
    const lastWords = await workOneTick(prompt, step =>
      tell({
        sessionUpdate: 'tool_call',
        toolCallId: `call-${++calls}`,
        title: 'Work',
        kind: step.path ? 'edit' : 'execute',
        rawInput: step,
      }),
    )
    await say(lastWords)
  },
  async asks({ say, ask }, words) {
    const kinds = words.includes('in vain') ? ['reject_once'] : ['allow_once', 'allow_always', 'reject_once']
    const { outcome } = await ask('session/request_permission', {
      toolCall: {
        toolCallId: 'call-2',
        _meta: { claudeCode: { toolName: words.includes('a question') ? 'AskUserQuestion' : 'Bash' } },
      },
      options: kinds.map(kind => ({ kind, optionId: kind, name: kind })),
    })
    await say(`Answered: ${outcome.optionId ?? outcome.outcome}`)
  },
  'reads a file': ({ say, ask }) =>
    ask('fs/read_text_file', { path: '/a' }).catch(error => say(error.message)),
  /** Runs a command on the project's cloud computer, by the given tool server. */
  async 'run '({ say }, words) {
    const server = toolServers.find(({ name }) => name === 'nuvro-cloud')
    if (!server) return say(`You said: ${words}`)
    const { connectToolServer } = await import('./toolClient.js')
    const client = await connectToolServer(server)
    const { content } = await client.callTool({ name: 'cloud_run', arguments: { command: words.slice(4) } })
    await client.close()
    await say(`The cloud computer printed: ${content[0].text}`)
  },
  'leaves a server': ({ say }) => say(`Serving as ${startDeafChild()}`),
  async 'does not listen'({ say }) {
    process.on('SIGTERM', () => {})
    await say(`Working with ${startDeafChild()}`)
    await never
  },
  'goes silent': () => never,
  fails() {
    throw new RequestError(-32603, 'File not found: login.ts')
  },
  'talks for ever'() {},
  'has lost its sign-in'() {
    throw new RequestError(-32000, 'Authentication required')
  },
  crashes() {
    console.error('Out of memory')
    process.exit(2)
  },
  /** That many pieces, 2,000 a second, and then the time. */
  async streams({ say }, words) {
    const startedAt = Date.now()
    for (let piece = 0; piece < Number(words.split(' ')[1]); piece++) {
      await say('word ')
      if (piece / 2 > Date.now() - startedAt) await pause(1)
    }
    await say(String(Date.now()))
  },
}

function turnOf(sessionId, client) {
  const tell = update => client.notify('session/update', { sessionId, update })
  return {
    tell,
    say: text => tell({ sessionUpdate: 'agent_message_chunk', content: { type: 'text', text } }),
    ask: (method, params) => client.request(method, { sessionId, ...params }),
  }
}

function startDeafChild() {
  return spawn('sh', ['-c', 'trap "" TERM; exec sleep 600'], { stdio: 'ignore' }).pid
}

function note(method, params) {
  const call = {
    pid: process.pid,
    args,
    cwd: process.cwd(),
    model: process.env.ANTHROPIC_MODEL,
    method,
    params,
  }
  appendFileSync(join(folder, 'calls.jsonl'), `${JSON.stringify(call)}\n`)
}

const app = agent({ name: 'stand-in' })
for (const [method, answer] of Object.entries(requests))
  app.onRequest(method, ({ params, client }) => {
    note(method, params)
    return answer(params, client)
  })
// Dropped by newer versions of the protocol, but used by Antigravity.
app.onRequest(
  'session/set_model',
  params => params,
  ({ params }) => {
    note('session/set_model', params)
    return {}
  },
)
app.connect(ndJsonStream(Writable.toWeb(process.stdout), Readable.toWeb(process.stdin)))

/**
 * The engines at the backend. The cloud engine repeats what it is told, but for a few words:
 *
 *     read FILE       asks the desktop for the file and quotes it
 *     note WORDS      has the desktop add them to notes/today.md
 *     run COMMAND     has the desktop run it
 *     take your time  keeps talking until it is stopped
 *     big job         runs out of steps
 *     use my computer does a sum in Calculator, as far as it is let
 */
import { randomUUID } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { NUVRO2_DESKTOP_MODELS } from '../../../../src/lib/cloudEngine/tiers'
import { events, type Reply, refuse } from '../answers'
import { blockAnswer } from '../blockAnswers'
import type { Call, Routes } from '../routing'

type Fields = Record<string, unknown>

/** Like a developer's own backend, which gets no sign-in. */
export const openRoutes: Routes = {
  'GET /api/nuvro2/health': () => ({
    ready: true,
    models: NUVRO2_DESKTOP_MODELS.map(({ model }) => ({ id: model })),
  }),
  'POST /api/nuvro2/runs/start': ({ body }) => ({
    run_id: `run-${body.client_run_id}`,
    verify_command: body.verify_command,
  }),
  'POST /api/nuvro2/runs/complete': () => ({ ok: true }),
}

export const routes: Routes = {
  'POST /api/nuvro2/turn': ({ body }) => turn(body),
  'POST /api/nuvro2/turn/tool-result': ({ body }) => takeToolResult(body),
  'GET /api/nuvro2/connection-capabilities': () => ({
    schema: 'nuvro.connection_capability_contract.v1',
    connectors: [{ id: 'notion', authority: { search: 'read_only', create_page: 'approval_required' } }],
  }),
  'POST /api/cursor/runs/complete': () => ({ ok: true }),
  'POST /api/agent/:id/quick-chat': ({ body }) => events(...spoken('Your agent heard: ', ownWords(body))),
  'POST /api/business/:id/chat': ({ body }) => ({ execution_id: ownWords(body) }),
  'GET /api/business/:id/chat/stream': ({ query }) =>
    events(...spoken('The computer heard: ', query.get('execution_id') ?? '')),
}

/** The same stand-in under a name that the application takes for the cloud: it gets the sign-in, and relays tools. */
export const asCloud = (url: string): string => url.replace('127.0.0.1', '0.0.0.0')

/** A turn that has the desktop run one tool, and answers with what it makes of the result. */
const relaying =
  (name: string, args: Fields, answer = (result: Fields) => JSON.stringify(result)): Reply =>
  async response => {
    const id = randomUUID()
    send(
      response,
      { type: 'tool_call', id, ...announced(name, args) },
      { type: 'tool_call_request', call_id: id, name, args },
    )
    const result = await new Promise<Fields>(resolve => awaitedResults.set(id, resolve))
    const [content, is_error] = [JSON.stringify(result), result.status === 'error']
    send(
      response,
      { type: 'tool_result', id, tool: name, content, is_error },
      ...answered([answer(result)], { tool_events: [{ call_id: id, tool: name, args }] }),
    )
    response.end()
  }

const FILE_TOOLS: Record<string, string> = { read: 'Read', append: 'Edit', bash: 'Bash' }

/** The window hears of a step by the name that local engines use. */
function announced(name: string, args: Fields) {
  const tool = name === 'local_file_op' && FILE_TOOLS[String(args.type)]
  return tool ? { tool, input: { file_path: args.path, command: args.command } } : { tool: name, input: args }
}

const A_SUM = [
  { action: 'screenshot' },
  { action: 'open_app', app: 'Calculator' },
  { action: 'type', text: '6*7=' },
  { action: 'wait', seconds: 3 },
]

/** A turn that takes these steps on the screen, up to the first that fails. */
export const atTheComputer =
  (steps: Fields[]): Reply =>
  async response => {
    let result: Fields = {}
    for (const args of steps) {
      const [id, tool] = [randomUUID(), 'local_computer_op']
      send(
        response,
        { type: 'tool_call', id, tool, input: args },
        { type: 'tool_call_request', call_id: id, name: tool, args },
      )
      result = await new Promise<Fields>(resolve => awaitedResults.set(id, resolve))
      send(response, { type: 'tool_result', id, tool, content: JSON.stringify(result), is_error: !result.ok })
      if (!result.ok) break
    }
    send(response, ...answered([result.ok ? 'Done on your screen.' : `I had to stop: ${result.error}`]))
    response.end()
  }

const awaitedResults = new Map<unknown, (result: Fields) => void>()

function takeToolResult({ call_id, result }: Call['body']) {
  const resume = awaitedResults.get(call_id)
  awaitedResults.delete(call_id)
  resume?.(result as Fields)
  return resume ? { ok: true } : refuse(404, 'No turn waits for this result.')
}

function turn(body: Call['body']): Reply {
  if (body.max_turns === 1 && body.disable_connector_tools)
    return events(...answered([blockAnswer(String(body.message))]))
  const words = ownWords(body)
  const path = body.local_executor && /^read (\S+)$/i.exec(words)?.[1]
  if (path)
    return relaying('local_file_op', { type: 'read', path }, ({ error, content }) =>
      error ? `That did not work: ${error}` : `This is \`${path}\`:\n\n${content}`,
    )
  const [, verb, rest] = (body.local_executor ? /^(note|run) (.+)$/.exec(words) : null) ?? []
  if (verb === 'note')
    return relaying(
      'local_file_op',
      { type: 'append', path: 'notes/today.md', content: `${rest}\n` },
      ({ error }) => (error ? `That did not work: ${error}` : 'Noted in `notes/today.md`.'),
    )
  if (verb === 'run')
    return relaying('local_file_op', { type: 'bash', command: rest }, ({ error, stdout, stderr }) =>
      error ? `That did not work: ${error}` : `It printed:\n\n~~~\n${stdout}${stderr}\n~~~`,
    )
  if (/use my computer/i.test(words)) return atTheComputer(A_SUM)
  if (/take your time/i.test(words)) return endless
  if (/big job/i.test(words))
    return events(...answered(['The first half is done.'], { stop_reason: 'tripwire:max_turns', score: 75 }))
  if (/what do you have access to/i.test(words))
    return events(...answered([`I can work in this local workspace: ${body.workspace_path}`]))
  return events(...answered(['You said: ', words]))
}

const endless: Reply = async response => {
  for (let step = 1; !response.destroyed; step++) {
    send(response, { type: 'text_delta', index: 0, content: `Step ${step}. ` })
    await wait(300)
  }
}

/** Added texts stand before the person's. */
const ownWords = ({ message }: Call['body']) => String(message).trim().split('\n\n').at(-1)!.trim()

const spoken = (...pieces: string[]) => [
  { type: 'text_start', index: 0 },
  ...pieces.map(content => ({ type: 'text_delta', index: 0, content })),
]

const answered = (pieces: string[], more: Fields = {}) => [
  ...spoken(...pieces),
  {
    type: 'receipt',
    receipt: {
      success: true,
      final: pieces.join(''),
      score: 100,
      score_details: { tool_required: 'tool_events' in more, verifier_passed: true },
      billing: { billed: true, credits_charged: 2 },
      ...more,
    },
  },
  { status: 'complete' },
]

function send(response: ServerResponse, ...list: unknown[]): void {
  if (!response.headersSent) response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  for (const event of list) response.write(`data: ${JSON.stringify(event)}\n\n`)
}

import { expect, test } from 'vitest'
import type { ChatEventEnvelope } from '../../../src/types'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { type Application, startApplication } from '../../support/application'
import { processesOf } from '../../support/launch'

interface Start {
  requestId: string
  threadId?: string
  message: string
  cwd?: string
  resume?: string
}

interface Manners {
  engine?: 'startLocalChat' | 'startCodexChat'
  /** Stops the turn at the first event of this type. */
  stopAt?: string
  /** Waits no longer than for the first event of this type. */
  until?: string
}

/** Has a turn from the page, which declines whatever the engine asks, and answers what the page heard of it. */
const chat = ({ inPage }: Pick<Application, 'inPage'>, start: Start, manners: Manners = {}) =>
  inPage(
    (tarquen, { start, engine = 'startLocalChat', stopAt, until }) =>
      new Promise<ChatEventEnvelope[]>(resolve => {
        const heard: ChatEventEnvelope[] = []
        tarquen.onChatEvent(event => {
          if (event.requestId !== start.requestId) return
          heard.push(event)
          const type = event.type === 'data' ? event.data.type : event.type
          if (type === stopAt) tarquen.abortChat(start.requestId, 'user')
          if (event.type === 'codex-approval')
            tarquen.respondCodexApproval({ approvalId: event.data.id, decision: 'decline' })
          if (type === 'end' || type === 'error' || type === until) resolve(heard)
        })
        tarquen[engine]({ threadId: start.requestId, ...start })
      }),
    { start, ...manners },
  )

const told = (events: ChatEventEnvelope[]) =>
  events.map(event => (event.type === 'data' ? event.data : event))
const STOPPED = [{ type: 'result', result: '[stopped by user]' }, { type: 'end' }]

test('a chat turn comes from the engine to the page and is logged once', async () => {
  const app = await startApplication({ env: fakeClaude().env })
  const heard = told(await chat(app, { requestId: 'r1', message: 'hello' }))
  expect(heard).toMatchObject([
    { type: 'local_started' },
    { type: 'system_init' },
    { type: 'result', result: 'You said: hello' },
    { type: 'end' },
  ])
  expect(await chat(app, { requestId: 'r2', message: 'hello', cwd: '/etc' })).toEqual([
    {
      requestId: 'r2',
      threadId: 'r2',
      type: 'error',
      error: 'Working directory is not an approved project folder.',
    },
  ])
  await app.quit()
  expect(app.telemetry('turn_start').map(({ requestId }) => requestId)).toEqual(['r1'])
  expect(app.telemetry('turn_end')).toEqual([expect.objectContaining({ requestId: 'r1', ok: true })])
})

test('a chat with Codex stays with its process, also when the person stops it or declines a command', async () => {
  const codex = fakeCodex()
  const app = await startApplication({ env: codex.env })
  const talk = (start: Start, stopAt?: string) =>
    chat(app, { threadId: 't1', ...start }, { engine: 'startCodexChat', stopAt })
  const stopped = told(await talk({ requestId: 'r1', message: 'sleeps' }, 'text_delta'))
  expect(stopped.slice(-2)).toMatchObject(STOPPED)
  const resume = (stopped[0] as { session_id: string }).session_id
  const declined = told(await talk({ requestId: 'r2', message: 'runs ls', resume }))
  expect(declined).toContainEqual({ type: 'text_delta', content: 'decline.', index: 0 })
  expect(codex.methods()).toEqual([
    ...['start', 'initialize', 'thread/start', 'skills/list', 'turn/start', 'turn/interrupt'],
    'turn/start',
  ])
  const { args } = codex.asked('start') as { args: string[] }
  expect(args.join(' ')).toMatch(/^app-server .* --listen stdio:\/\/$/)
})

test('turns end with a stop, with their window and with the application, and leave nothing behind', async () => {
  const claude = fakeClaude()
  const app = await startApplication({ env: claude.env })
  const engines = () => processesOf(claude.folder).filter(({ pid }) => pid !== app.process.pid)
  const before = engines().length

  const stopped = await chat(app, { requestId: 'r1', message: 'starts helpers' }, { stopAt: 'system_init' })
  expect(told(stopped).slice(-2)).toMatchObject(STOPPED)
  await expect.poll(engines, { timeout: 5000 }).toHaveLength(before)

  await app.inPage(tarquen => tarquen.newWindow())
  await expect.poll(() => app.pages()).toHaveLength(2)
  const turn = { requestId: 'r2', threadId: 'r2', message: 'sleeps' }
  await app.pages()[1]!.evaluate(`tarquen.startLocalChat(${JSON.stringify(turn)})`)
  await expect.poll(engines, { timeout: 5000 }).toHaveLength(before + 1)
  await app.pages()[1]!.close()
  await expect.poll(engines, { timeout: 5000 }).toHaveLength(before)

  await chat(app, { requestId: 'r3', message: 'starts helpers' }, { until: 'system_init' })
  await chat(app, { requestId: 'r4', message: 'sleeps' }, { until: 'system_init' })
  await app.quit()
  expect(engines()).toEqual([])
  const quit = { status: 'app_quit', abortSource: 'app_quit' }
  expect(app.telemetry('turn_end')).toEqual([
    expect.objectContaining({ requestId: 'r1', abortSource: 'user', errorClass: 'stopped' }),
    expect.objectContaining({ requestId: 'r2', abortSource: 'window_closed', errorClass: 'stopped' }),
    expect.objectContaining({ requestId: 'r3', ...quit }),
    expect.objectContaining({ requestId: 'r4', ...quit }),
  ])
})

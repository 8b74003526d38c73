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

test('turns come to the page, end with a stop, their window or the application, and are logged once', async () => {
  const claude = fakeClaude()
  const app = await startApplication({ env: claude.env })
  const atWork = () =>
    processesOf(claude.folder).filter(({ command }) => /claude\.js|setInterval/.test(command))

  expect(told(await chat(app, { requestId: 'r0', message: 'hello' }))).toMatchObject([
    { type: 'local_started' },
    { type: 'system_init' },
    { type: 'text_start' },
    { type: 'text_delta', content: 'You said: hello' },
    { type: 'block_stop' },
    { type: 'result', result: 'You said: hello' },
    { type: 'end' },
  ])
  const refused = { requestId: 'refused', message: 'hello', cwd: '/etc' }
  expect(told(await chat(app, refused))).toMatchObject([
    { type: 'error', error: 'Working directory is not an approved project folder.' },
  ])

  const stopped = await chat(app, { requestId: 'r1', message: 'starts helpers' }, { stopAt: 'system_init' })
  expect(told(stopped).slice(-2)).toMatchObject(STOPPED)
  await expect.poll(atWork).toEqual([])

  await app.inPage(tarquen => tarquen.newWindow())
  await expect.poll(() => app.pages()).toHaveLength(2)
  const turn = { requestId: 'r2', threadId: 'r2', message: 'sleeps' }
  await app.pages()[1]!.evaluate(`tarquen.startLocalChat(${JSON.stringify(turn)})`)
  await expect.poll(atWork).toHaveLength(1)
  await app.pages()[1]!.close()
  await expect.poll(atWork).toEqual([])

  await chat(app, { requestId: 'r3', message: 'starts helpers' }, { until: 'system_init' })
  await chat(app, { requestId: 'r4', message: 'sleeps' }, { until: 'system_init' })
  await app.quit()
  expect(atWork()).toEqual([])
  const quit = { status: 'app_quit', abortSource: 'app_quit' }
  const all = ['r0', 'r1', 'r2', 'r3', 'r4']
  expect(app.telemetry('turn_start').map(({ requestId }) => requestId)).toEqual(all)
  expect(app.telemetry('turn_end')).toEqual([
    expect.objectContaining({ requestId: 'r0', ok: true }),
    expect.objectContaining({ requestId: 'r1', abortSource: 'user', errorClass: 'stopped' }),
    expect.objectContaining({ requestId: 'r2', abortSource: 'window_closed', errorClass: 'stopped' }),
    expect.objectContaining({ requestId: 'r3', ...quit }),
    expect.objectContaining({ requestId: 'r4', ...quit }),
  ])
})

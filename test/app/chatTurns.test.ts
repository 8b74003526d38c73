import { expect, test } from 'vitest'
import type { ChatEventEnvelope } from '../../src/types'
import { fakeClaude } from '../fakes/claude/fakeClaude'
import { type Application, startApplication } from '../support/application'
import { processesOf } from '../support/launch'

type Page = Pick<Application, 'inPage'>

/** Starts a turn from the page and answers what the page heard of it, until its end or an event of this type. */
const chat = ({ inPage }: Page, start: { requestId: string; message: string; cwd?: string }, until = '') =>
  inPage(
    (tarquen, { start, until }) =>
      new Promise<ChatEventEnvelope[]>(resolve => {
        const heard: ChatEventEnvelope[] = []
        tarquen.onChatEvent(event => {
          if (event.requestId !== start.requestId) return
          heard.push(event)
          const isOver = event.type === 'end' || event.type === 'error'
          if (isOver || (event.type === 'data' && event.data.type === until)) resolve(heard)
        })
        tarquen.startLocalChat({ threadId: start.requestId, ...start })
      }),
    { start, until },
  )

test('a chat turn comes from the engine to the page and is logged once', async () => {
  const app = await startApplication({ env: fakeClaude().env })
  const heard = await chat(app, { requestId: 'r1', message: 'hello' })
  expect(heard.map(event => (event.type === 'data' ? event.data.type : event.type))).toEqual([
    ...['local_started', 'system_init', 'result', 'end'],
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

test('an engine that is not there gives the chat back', async () => {
  const app = await startApplication()
  const start = (requestId: string) =>
    app.inPage(
      (tarquen, requestId) =>
        new Promise(resolve => {
          tarquen.onChatEvent(event => event.requestId === requestId && resolve(event))
          tarquen.startMuseChat({ requestId, threadId: 't1', message: 'hello' })
        }),
      requestId,
    )
  const refusal = { type: 'error', error: "This engine isn't available in this version of Nuvro." }
  expect(await start('r1')).toMatchObject(refusal)
  expect(await start('r2')).toMatchObject(refusal)
})

test('turns end with a stop, with their window and with the application, and leave nothing behind', async () => {
  const claude = fakeClaude()
  const app = await startApplication({ env: claude.env })
  const engines = () => processesOf(claude.folder).filter(({ pid }) => pid !== app.process.pid)
  const before = engines().length

  await chat(app, { requestId: 'r1', message: 'starts helpers' }, 'system_init')
  await app.inPage(tarquen => tarquen.abortChat('r1', 'user'))
  await expect.poll(engines, { timeout: 5000 }).toHaveLength(before)

  await app.inPage(tarquen => tarquen.newWindow())
  await expect.poll(() => app.pages()).toHaveLength(2)
  const turn = { requestId: 'r2', threadId: 'r2', message: 'sleeps' }
  await app.pages()[1]!.evaluate(`tarquen.startLocalChat(${JSON.stringify(turn)})`)
  await expect.poll(engines, { timeout: 5000 }).toHaveLength(before + 1)
  await app.pages()[1]!.close()
  await expect.poll(engines, { timeout: 5000 }).toHaveLength(before)

  await chat(app, { requestId: 'r3', message: 'starts helpers' }, 'system_init')
  await chat(app, { requestId: 'r4', message: 'sleeps' }, 'system_init')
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

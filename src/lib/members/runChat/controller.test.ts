import { readFileSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { DESK, desksAtWork, room, said } from '../../../../test/support/desksAtWork'
import { createMemberRunChatController } from './controller'

/** Scout's real desk. A live card is written only when the test flushes. */
function runsAtDesk() {
  const at = desksAtWork()
  const desk = { root: at.root, slug: 'scout' }
  const clock = { now: 1000 }
  const startApplication = () =>
    createMemberRunChatController({
      updateThread: at.updateMemberDeskThreadMessages,
      now: () => clock.now,
      formatTime: time => `${time}:00`,
      throttleMs: 3_600_000,
    })
  const chat = startApplication()
  async function run(runId: string, receipt: object) {
    await chat.runStarted({ ...desk, runId })
    return chat.runClosed(runId, { code: 0, receipt })
  }
  const last = async () => (await at.read()).messages.at(-1)!
  return { ...at, desk, clock, chat, startApplication, run, last }
}

test('a card fills in with one write for many steps, ends with what was saved, and outlives a stale save', async () => {
  const { chat, desk, last, events, tarquen, threads, texts } = runsAtDesk()
  await threads.writeThread(room([said('hi')]))
  await chat.runStarted({ ...desk, runId: '/r 1', goal: 'the pump.' })
  expect(await last()).toMatchObject({
    id: 'member_operate_stream_r_1',
    text: 'Starting on the pump.',
    toolCalls: [{ label: 'Starting', done: false }],
  })

  for (const name of 'abcdefgh') chat.runProgress('/r 1', { kind: 'tool', text: `Read: docs/${name}.md` })
  expect(chat.runProgress('/r 1', { kind: 'tool', text: 'Done: reading' })).toBe(false)
  chat.runProgress('/r 1', { kind: 'phase', text: 'Done when: it runs' })
  for (const append of ['x'.repeat(700), ' so **dry**'])
    chat.runProgress('/r 1', { kind: 'thinking', append })
  await chat.flush()
  const live = await last()
  expect(events).toHaveLength(2)
  expect(live).toMatchObject({ statusLabel: 'Working', pending: true, text: `…${'x'.repeat(192)} so dry` })
  expect(live.toolCalls?.map(({ done }) => done)).toEqual([false, true, true, true, true, true])
  expect(live.meta?.memberWorkCard).toMatchObject({
    proof: 'it runs',
    tools: ['Reading h.md', 'Reading g.md', 'Reading f.md'],
    toolCount: 8,
  })

  const stale = await tarquen.loadThread('p1', DESK)
  const receipt = { useful_change: true, run_progress: { commits: [{ kind: 'real', real_paths: ['a.md'] }] } }
  const closing = chat.runClosed('/r 1', { code: 0, receipt })
  expect(chat.runProgress('/r 1', { kind: 'text', text: 'late' })).toBe(false)
  expect([chat.activeRunFor(desk.root, 'scout'), await chat.runClosed('/r 1')]).toEqual([null, null])
  await chat.postNextRun({ ...desk, nextAt: 9, outcome: await closing })
  await tarquen.saveThread(stale!)
  expect(await texts()).toEqual(['hi', 'Done. Changed a.md in 1 saved change.', 'Next run at 9:00.'])
})

test('a scheduled write comes by itself', async () => {
  const { updateMemberDeskThreadMessages: updateThread, desk, texts } = runsAtDesk()
  const chat = createMemberRunChatController({ updateThread, throttleMs: 1 })
  await chat.runStarted({ ...desk, runId: 'r' })
  for (const goal of ['the pump', 'the valve']) {
    chat.runProgress('r', { kind: 'phase', text: `Goal: ${goal}` })
    await expect.poll(texts, { timeout: 10_000 }).toEqual([`Working on ${goal}.`])
  }
})

test('there is one next-run line, at the end, until a card takes its place', async () => {
  const { chat, desk, run, texts, postMemberNote, events } = runsAtDesk()
  expect(await chat.postNextRun({ ...desk, off: true })).toBeNull()
  expect([await chat.postNextRun(desk), await chat.postNextRun(desk)]).toEqual(['Next run soon.', null])
  await postMemberNote(desk.root, 'scout', 'note', 'member_engine_note')
  await chat.postNextRun(desk)
  expect(await texts()).toEqual(['note', 'Next run soon.'])

  await run('r', { status: 'stopped' })
  expect(events.at(-2)).toMatchObject({ removeIds: ['member_always_on_next_scout'] })
  await chat.postNextRun({ ...desk, off: true })
  expect(await texts()).toEqual(['note', 'Stopped before finishing.', 'Stopped working continuously.'])
})

test('runs that wait on the same thing share one card, which also tells of the next try', async () => {
  const { chat, desk, run, texts } = runsAtDesk()
  await run('r1', { needs_user: true, ask: 'Which bed?' })
  await run('r2', { needs_user: true, ask: 'How deep?' })
  const outcome = await run('r3', { needs_user: true, ask: 'How deep?' })
  await chat.postNextRun({ ...desk, outcome, nextAt: 9 })
  expect(await chat.postNextRun({ ...desk, outcome, nextAt: 9 })).toBeNull()
  expect(await texts()).toEqual([
    'Waiting on you: which bed.',
    'Waiting on you: how deep. Trying again at 9:00.',
  ])
})

test('a run that the person or a crash cut off says so', async () => {
  const { chat, desk, clock, startApplication, texts, last } = runsAtDesk()
  await chat.runStarted({ ...desk, runId: 'off' })
  chat.markStoppedByPerson(desk.root, 'scout')
  await chat.runClosed('off', { signal: 'SIGTERM' })
  await chat.runStarted({ ...desk, runId: 'lost' })
  expect(await chat.settleOrphans(desk)).toBe(0)

  clock.now += 60_000
  expect(await startApplication().settleOrphans(desk)).toBe(1)
  expect(await texts()).toEqual([
    'Stopped. You turned off work continuously.',
    'Stopped when the app closed. What was done until then is kept.',
  ])
  expect(await last()).toMatchObject({ pending: false, toolCalls: [], meta: { final: true } })
})

test('a desk that can’t be written ends no run, and the next write carries the news', async () => {
  const { chat, desk, chatFile, last } = runsAtDesk()
  await chat.runStarted({ ...desk, runId: 'r' })
  const sound = readFileSync(chatFile())
  writeFileSync(chatFile(), '{ broken')
  chat.runProgress('r', { kind: 'tool', text: 'Run: make' })
  await chat.flush()
  expect(await chat.postNextRun(desk)).toBeNull()

  writeFileSync(chatFile(), sound)
  for (const line of ['Error: ENOSPC: no space left on device', '    at write (fs.js:1:1)'])
    chat.runError('r', line)
  await chat.runClosed('r', { code: 1 })
  expect(await last()).toMatchObject({
    text: expect.stringMatching(/^Failed to start: .*\. Free up disk space\.$/),
    toolCalls: [{ label: 'Running make', done: true }],
    meta: { memberRun: { failureReason: expect.stringContaining('ENOSPC') } },
  })
})

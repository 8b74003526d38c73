import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeMac } from '../../../test/fakes/mac/fakeMac'
import { fakeHomePlayer, PATIENT } from '../../../test/support/homePlayerAtWork'
import { integrationsAtWork } from '../../../test/support/integrationsAtWork'
import type { ChatEventEnvelope, HomeChatStartPayload, HomePlayerStatus } from '../../types'
import { createRequestRegistry } from '../application/requests/requestRegistry'
import { createRunningWork } from '../application/requests/runningWork'
import { readSettings } from '../application/settings'
import { createFileQueue } from '../base/files/fileQueue'
import { createTurnReplies } from '../chat/turnReply'
import { createTurnTracker } from '../chat/turnTracker'
import { createHomeTeammate } from './homeTeammate'
import { HOME_NEEDS_SETTLING, HOME_TURN_FAILED } from './identity'

const SLOW = { timeout: 60_000 }

/** With Ann signed in. */
async function teammateAtWork(mac = fakeMac()) {
  const olni = await fakeHomePlayer()
  const google = await integrationsAtWork()
  const { home, page, telemetry } = google
  const logTelemetry = (kind: string, fields?: object) => void telemetry.push({ ...fields, kind })
  const requests = createRequestRegistry({ runningWork: createRunningWork() })
  const turns = createTurnTracker({
    ownership: { finish() {}, notePursuit() {} },
    logTelemetry,
    pruneActiveTracking() {},
  })
  const heard: ChatEventEnvelope[] = []
  const pushed: HomePlayerStatus[] = []
  const stopOtherHelpers = vi.fn(async () => {})
  const sendChatEvent = (_: unknown, event: ChatEventEnvelope) => heard.push(event) > 0
  const teammate = createHomeTeammate({
    ...{ home, requests, logTelemetry, machine: mac.machine, scriptPath: olni.scriptPath },
    agentPathEnv: () => olni.env,
    homeModel: readSettings(olni.env).homeModel,
    mail: { ...google, guard: google.googleSessionGuard, cache: google.googleMailCache },
    chat: { ...turns, replyTo: createTurnReplies({ ...turns, sendChatEvent }) },
    projectFolderOf: async () => home,
    broadcastHomeStatus: status => void pushed.push(status),
    trashItem: path => rename(path, join(home, `trashed ${basename(path)}`)),
    stopOtherHelpers,
    queueFileOperation: createFileQueue().queueFileOperation,
  })
  onTestFinished(teammate.stopWarm)

  /** The window's events during one turn. */
  async function say(content: string, more?: Partial<HomeChatStartPayload>) {
    heard.length = 0
    await teammate.startHomeChat(
      { requestId: 'r', messages: [{ role: 'user', content }], ownerName: 'Ann Lee', ...more },
      page,
    )
    const events = heard.map(event => (event.type === 'data' ? event.data : event)) as Record<
      string,
      unknown
    >[]
    const byType = Object.fromEntries(events.map(event => [event.type, event]))
    return { ...byType, text: byType.result?.result, types: [...new Set(events.map(({ type }) => type))] }
  }

  async function setUp(): Promise<void> {
    await teammate.sign()
    // The log tells why a setup has failed.
    const faults = () => telemetry.filter(({ kind }) => kind === 'home_player_setup_error')
    await expect
      .poll(() => [teammate.getHomePlayer().warmState().primed, faults()], PATIENT)
      .toEqual([true, []])
    await expect
      .poll(() => telemetry.filter(({ kind }) => kind === 'inbox_snapshot'), PATIENT)
      .toHaveLength(2)
  }

  return {
    ...olni,
    teammate,
    home,
    mac,
    telemetry,
    heard,
    pushed,
    say,
    setUp,
    stopOtherHelpers,
    turns: requests,
    backend: google.backend,
  }
}

test('on another machine nothing is set up, and the answer says why', async () => {
  const { teammate, calls } = await teammateAtWork(fakeMac({ arch: 'x64' }))
  const { state, installBlocked } = await teammate.sign()
  expect([state, calls()]).toEqual(['unsupported', []])
  expect(installBlocked).toMatch(/^Olni requires an Apple Silicon Mac/)
})

test('he drafts, opens and answers without opening a connection', SLOW, async () => {
  const { setUp, say, behave, home, mac, pushed, requests, backend, downloads, calls } =
    await teammateAtWork()
  await setUp()
  mkdirSync(join(home, 'Applications/Vine Log.app'), { recursive: true })
  const connections: unknown[] = []
  const note = (socket: unknown) => connections.push(socket)
  // Watches three channels, as the first misses requests over TLS or an open socket.
  for (const channel of ['net.client.socket', 'http.client.request.start', 'undici:request:create']) {
    subscribe(channel, note)
    onTestFinished(() => void unsubscribe(channel, note))
  }
  const traffic = () => backend.requests.length + downloads.length
  const before = traffic()
  behave({
    replies: [
      { kind: 'plan', when: 'Tell me more', text: 'What should it say?\nAnything' },
      { kind: 'plan', when: 'Tell a story', text: 'Once upon a', finish: 'length' },
      { kind: 'plan', text: 'DRAFT 1 | accept\nHi Maya', hangs: true },
      { when: 'story', text: 'Red — blue. Two is cu', finish: 'length' },
    ],
  })

  expect(await say('Reply to Maya')).toMatchObject({
    types: ['home_draft', 'text_delta', 'result', 'end'],
    home_draft: { id: 'lunch', to: 'Maya Okafor', subject: 'Re: Lunch Thursday?', noReply: false },
    text: 'Hi Maya,\n\nThat works for me. Thank you for arranging it.\n\nBest,\nAnn',
  })
  expect(await say('Decline it', { draftTarget: 'frost' })).toMatchObject({
    home_draft: { id: 'frost' },
    home_draft_note: { flagged: ['My week is already full.'] },
  })
  expect(await say('Tell me more')).toMatchObject({ text: 'What should it say?\nAnything' })
  expect(await say('Tell a story')).toMatchObject({ text_reset: { reason: 'cap' }, text: 'Red, blue.' })

  expect((await say('open vine log')).text).toBe('Opened Vine Log.')
  expect(mac.calls('open').map(({ args }) => args)).toEqual([['-a', join(home, 'Applications/Vine Log.app')]])
  mac.answer('open', { status: 1 })
  expect((await say('open example.org')).text).toBe('I tried to open example.org but your Mac said no.')

  const messages = Array.from({ length: 20 }, () => ({
    role: 'user' as const,
    content: 'open '.repeat(2000),
  }))
  await say('', { memberSlug: 'scout', draftTarget: 'lunch', messages })
  const [prompt, ...history] = requests('answer').at(-1)!.messages
  expect(prompt?.content).toMatch(
    /^You are Scout,.*cannot start background work.*has not synced here yet\.$/s,
  )
  expect(history.map(({ content }) => content.length)).toEqual(Array(12).fill(8000))

  await expect.poll(() => pushed.at(-1), PATIENT).toMatchObject({ state: 'ready', jobs: 7, offline: true })
  expect([connections, traffic(), calls('serve').map(({ offline }) => offline)]).toEqual([[], before, [true]])
})

test('a stop or a failure is no job, and a broken runtime brings the card back', SLOW, async () => {
  const { teammate, setUp, say, behave, home, heard, turns, pushed, telemetry } = await teammateAtWork()
  await setUp()
  behave({
    replies: [
      { when: 'long', hangs: true },
      { kind: 'body', text: 'Hi Maya,' },
    ],
  })
  const long = say('A long one')
  await expect.poll(() => heard, PATIENT).not.toEqual([])
  expect(await teammate.uninstall('Olni')).toMatchObject({
    error: 'Stop Olni’s current chats before uninstalling',
  })
  turns.abortedRequests.add('r')
  turns.endActiveRequest('r')
  expect(await long).toMatchObject({ text: '[stopped by user]', types: ['text_delta', 'result', 'end'] })

  expect(await say('Reply to Maya')).toMatchObject({ error: { error: HOME_TURN_FAILED } })
  expect(telemetry).toContainEqual(expect.objectContaining({ message: 'No draft came back.', probe: 'ok' }))

  // Changed before the stop, as the helper may be warming up again already.
  behave({ serve: 'dies', chat: 'dies', probe: 'blames the model' })
  await teammate.stopWarm()
  expect(await say('Hello')).toMatchObject({ error: { error: HOME_NEEDS_SETTLING } })
  await expect.poll(() => pushed.at(-1)).toMatchObject({ state: 'unsigned', reason: 'load-check', jobs: 0 })
  expect(existsSync(join(home, '.tarquen/home-player-jobs.json'))).toBe(false)
})

test('uninstalling moves his two folders to the Trash, unless a setup runs elsewhere', SLOW, async () => {
  const { teammate, setUp, home, pushed, env, telemetry, stopOtherHelpers } = await teammateAtWork()
  await setUp()
  await teammate.checkPrivate('My tax debt')
  expect(JSON.stringify(telemetry)).toMatch(/^(?!.*tax debt).*home_private_check/)
  const otherModel = join(env.HF_HUB_CACHE, 'models--other')
  const candidate = join(home, '.tarquen/home-player/setup-owner-other.json')
  writeFileSync(otherModel, 'kept')
  writeFileSync(candidate, JSON.stringify({ pid: process.pid }))
  expect(await teammate.uninstall('olni')).toMatchObject({ error: 'Type Olni to confirm uninstall' })
  expect(await teammate.uninstall('Olni')).toMatchObject({
    error: 'Wait for setup to finish before uninstalling',
  })

  rmSync(candidate)
  expect(await teammate.uninstall('Olni')).toEqual({ ok: true })
  expect(stopOtherHelpers).toHaveBeenCalledOnce()
  expect(pushed.at(-1)).toMatchObject({ state: 'unsigned', total: 2_678_972_236 })
  expect([existsSync(join(home, 'trashed home-player/python')), readFileSync(otherModel, 'utf8')]).toEqual([
    true,
    'kept',
  ])
})

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { readJsonLinesFile } from '../../../src/lib/base/files/jsonLinesFile'
import { refuse, silence } from '../../fakes/backend/answers'
import { startFakeBackend } from '../../fakes/backend/server'
import { signInOf } from '../../fakes/backend/tokens'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { frontBrowser, launchPageBrowser, relayTo } from '../../fakes/mac/frontBrowser'
import { browserWithMicrophone } from '../../fakes/microphone'
import { voiceService } from '../../fakes/voice/voiceService'
import { startApplication } from '../../support/application'
import { loadPageModule } from '../../support/pageModule'
import { answerQuestion, person, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

const PATIENCE = { timeout: 30_000 }
const probe = readFileSync('src/lib/voice/composerLayout.page.js', 'utf8').replace('export ', '')

test('a person talks, has one action done on their Mac and a task in the chat, and hangs up', async () => {
  const [home, mac, claude, backend] = [temporaryFolder(), fakeMac(), fakeClaude(), await startFakeBackend()]
  onTestFinished(async () => void (await Promise.all([backend, ...voiceService.peers].map(it => it.close()))))
  mkdirSync(join(home, '.nuvro'))
  const signIn = (id: string) =>
    writeFileSync(join(home, '.nuvro/credentials.json'), JSON.stringify(signInOf(id)))
  signIn('ann')
  const app = await startApplication({
    home,
    env: {
      ...mac.env,
      ...claude.env,
      TARQUEN_BACKEND_URL: backend.url,
      TARQUEN_BROWSER_BIN: browserWithMicrophone(temporaryFolder()),
      TARQUEN_FAKE_PICK_DIRECTORY: vineyard(),
    },
  })
  const { page } = app
  const { press, chat, composer, list } = person(page)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const closings = async () =>
    (await readJsonLinesFile(join(home, '.tarquen/voice-telemetry.jsonl')))
      .filter(({ kind }) => kind === 'voice_finalization')
      .map(({ status }) => status)
  async function inVoiceSettings(change: () => Promise<void>) {
    await page.keyboard.press('Control+,')
    await page.getByRole('dialog').getByRole('button', { name: 'Voice', exact: true }).click()
    await change()
    await takeScreenshots(page, 'voice-settings')
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
  }

  await press('Add a folder')
  await composer.waitFor()
  expect(await page.locator('[data-voice-mode-button]').count()).toBe(0)
  await inVoiceSettings(() => page.getByLabel('Voice button').check())
  await button('Talk to Nuvro').waitFor()
  await press('Engine:')
  await page
    .getByRole('menuitemradio', { name: /^Claude/ })
    .first()
    .click()
  await page.getByRole('menu').waitFor({ state: 'detached' })
  await expect.poll(() => page.evaluate(`(${probe})()`), PATIENCE).toMatchObject({ ok: true })

  // A connection can be called off, and one that is refused says why.
  backend.next('POST /api/live/session', silence(), refuse(402, 'No credits'))
  await press('Talk to Nuvro')
  await expect
    .poll(() => backend.requests.map(({ route }) => route), PATIENCE)
    .toContain('POST /api/live/session')
  await press('Cancel voice connection')
  await press('Talk to Nuvro')
  await page.locator('.tarquen-voice-error').getByText('Voice needs credits').waitFor()
  await takeScreenshots(page, 'voice-refused')
  await press('Voice stopped. Try talking to Nuvro again')
  await button('End the voice conversation').waitFor()
  const live = voiceService.peers.at(-1)!
  await expect.poll(() => live.audioPackets, PATIENCE).toBeGreaterThan(0)
  live.say('What shall we do?')
  await chat.getByRole('article').filter({ hasText: 'Spoken' }).getByText('What shall we do?').waitFor()

  /** What the window answers to these words, once the person has allowed the action. */
  async function allowed(command: string, whenAsked = () => {}) {
    const answer = live.hear(command)
    const question = await app.otherWindow('Allow Nuvro action?')
    whenAsked()
    await answerQuestion(question, 'Allow once')
    return answer
  }
  // An action on the Mac has only seconds. On a busy machine they may pass, and the person says it again.
  const AGAIN = { timeout: 60_000 }

  // Nothing runs before the person has allowed it, and then it runs once.
  const volumeScripts = () =>
    mac.calls('osascript').filter(({ args }) => args.join().includes('set volume')).length
  async function setVolume() {
    const before = volumeScripts()
    let unasked = 0
    const { answer } = await allowed('Set the volume to 30.', () => {
      unasked = volumeScripts() - before
    })
    return { answer, unasked, runs: volumeScripts() - before }
  }
  await expect.poll(setVolume, AGAIN).toEqual({ answer: expect.stringContaining('30'), unasked: 0, runs: 1 })
  live.say('Done.')
  await list.getByText('Set the volume to 30.').waitFor()

  // The team's loop needs a permission of its own.
  void live.hear('Start the team loop.')
  await answerQuestion(await app.otherWindow('Allow Nuvro action?'), 'Cancel')
  await expect.poll(() => live.outputs.at(-1)?.answer, PATIENCE).toBe('The team loop was not started.')

  // Anything else is a turn, whose result comes later.
  void live.hear('walks the rows')
  await expect.poll(() => live.outputs.at(-1)?.answer, PATIENCE).toMatch('The task has started on Claude')
  await page.getByText('Listening · walks the rows').waitFor()
  live.say('I have started on it.')
  await chat.getByText('I have started on it.').waitFor()
  await takeScreenshots(page, 'voice-conversation')
  claude.enough()
  await expect
    .poll(() => live.received.filter(({ type }) => type === 'session.commentary.append'), PATIENCE)
    .toMatchObject([{ content: expect.stringMatching(/^Task update for "walks the rows": (Row 1|Told)/) }])

  // A sentence about the page in the person's own browser ends in that page.
  const chromium = await launchPageBrowser()
  const form = await chromium.newPage()
  const relay = await relayTo(frontBrowser(form).osascript)
  onTestFinished(() => chromium.close().then(relay.close))
  mac.answer('osascript', { relay: relay.url })
  await loadPageModule(form, 'test/page/reactForm.tsx')
  await expect
    .poll(() => allowed('Check the gift checkbox.'), AGAIN)
    .toEqual({ ok: true, answer: 'Checked browser control gift.' })
  expect(await form.innerText('output')).toContain('"gift":true')

  // The service stays silent at the end, and the window hangs up by itself.
  const before = (await closings()).length
  live.acknowledgesClose = false
  await press('End voice')
  await expect
    .poll(async () => (await closings()).slice(before).join(), PATIENCE)
    .toMatch(/closing.*unconfirmed/)
  expect(live.received.filter(({ type }) => type === 'session.close')).toHaveLength(1)

  // A realtime model, which takes no task for a chat that the person has left, and whose line drops.
  await inVoiceSettings(async () => {
    await page.getByRole('button', { name: /^Model/ }).click()
    await page.getByRole('menuitemradio', { name: 'gpt-realtime', exact: true }).click()
  })
  await press('Talk to Nuvro')
  await button('End the voice conversation').waitFor()
  const realtime = voiceService.peers.at(-1)!
  expect(JSON.stringify(realtime.session)).not.toContain('liveIdentity')
  await press('New chat')
  await button('End voice').waitFor({ state: 'detached' })
  // The microphone is never on unseen.
  await press('Calendar')
  await composer.waitFor({ state: 'detached' })
  await button('End the voice conversation').waitFor()
  await takeScreenshots(page, 'voice-elsewhere')
  await press('Back')
  await composer.waitFor()
  void realtime.hear('Count the vines')
  await expect
    .poll(() => realtime.outputs, PATIENCE)
    .toEqual([{ ok: false, error: expect.stringContaining('The voice chat changed.') }])
  realtime.hangUp()
  await page.getByText('Voice session failed').waitFor()

  // With push-to-talk the service detects no turns: letting go ends one.
  await loadPageModule(page, 'test/page/pushToTalk.ts')
  expect(await page.evaluate('pushAndLetGo()')).toEqual({ before: false, held: true, after: false })
  const pushed = voiceService.peers.at(-1)!
  expect(pushed.session).toMatchObject({ audio: { input: { turn_detection: null } } })
  await expect
    .poll(() => pushed.received.map(({ type }) => type), PATIENCE)
    .toEqual(['input_audio_buffer.clear', 'input_audio_buffer.commit', 'response.create'])

  // What was said is kept.
  const saved = await app.inPage(async tarquen => {
    const [project] = await tarquen.listProjects()
    const [thread] = await tarquen.listThreads(project!.id)
    return tarquen.loadThread(project!.id, thread!.id)
  })
  expect(saved?.messages[0]).toMatchObject({ role: 'assistant', text: 'What shall we do?', origin: 'voice' })
  expect(saved?.messages.filter(({ text }) => text === 'walks the rows')).toHaveLength(1)

  // Nobody talks on at the expense of whoever was signed in before.
  await page.evaluate("localStorage.removeItem('tarquen:voice-settings:v2')")
  await press('Try talking to Nuvro again')
  await button('End the voice conversation').waitFor()
  signIn('bob')
  // The window looks who it is when the person comes back to it, but not more often than every few seconds.
  const comeBack = () => page.evaluate("dispatchEvent(new Event('focus'))")
  await expect.poll(() => comeBack().then(() => button('Talk to Nuvro').isVisible()), PATIENCE).toBe(true)

  // Two windows never listen at once: the second takes over.
  await press('Talk to Nuvro')
  await button('End the voice conversation').waitFor()
  const first = voiceService.peers.at(-1)!
  await app.inPage(async tarquen => {
    const [project] = await tarquen.listProjects()
    const [thread] = await tarquen.listThreads(project!.id)
    await tarquen.newWindow({ projectId: project!.id, threadId: thread!.id })
  })
  await expect.poll(app.pages).toHaveLength(2)
  const second = person(app.pages()[1]!)
  await second.press('Talk to Nuvro')
  await button('Talk to Nuvro').waitFor()
  await expect.poll(() => first.received.map(({ type }) => type)).toEqual(['session.close'])
  await app.pages()[1]!.getByRole('button', { name: 'End the voice conversation', exact: true }).waitFor()

  // A quit ends a live session, which would go on billing.
  await app.quit()
  await expect
    .poll(() => voiceService.peers.at(-1), { timeout: 5000 })
    .toMatchObject({ received: [{ type: 'session.close' }], status: 'settled' })
})

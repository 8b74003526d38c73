import { runInNewContext } from 'node:vm'
import { expect, onTestFinished, test, vi } from 'vitest'
import { idleJobs } from '../../../../../test/fakes/ambient/neighbours'
import { relayTo } from '../../../../../test/fakes/mac/frontBrowser'
import { ambientAtWork, until } from '../../../../../test/support/ambientAtWork'
import type { Judge, NightModeNeeds } from '../contract'
import type { JudgeVerdict } from './tier'

const VIDEO = 'https://www.youtube.com/watch?v=jfKfPfyJRdk'

const verdict = (to_me: number, choice: string): JudgeVerdict => ({ to_me, kind: { choice } })

async function judgeAtWork(usual: JudgeVerdict, changes: Partial<NightModeNeeds> = {}) {
  const judge = vi.fn<Judge['judge']>(async () => usual)
  const atWork = ambientAtWork({ judge: { judge }, answerWith: async () => 'Noon.', ...changes })
  const judgments = () => atWork.rows('judgments.jsonl')
  await atWork.start({ deep: { enabled: false } })

  /** Returns the logged judgment of these words. */
  async function judged(words: string) {
    const before = judgments().length
    await atWork.hear(words)
    await until(() => expect(judgments()).toHaveLength(before + 1))
    return judgments().at(-1)
  }

  const labels = () => atWork.service.status().ambient!.autoActions.map(({ label }) => label)
  return { ...atWork, judge, judgments, judged, labels }
}

test('the same wish pauses once, and can be undone once', async () => {
  const { service, mac, hear, judged, labels, registered, pass } = await judgeAtWork(
    verdict(0.9, 'play_pause_media'),
  )
  mac.answer(
    'osascript',
    { when: '-- pause', stdout: VIDEO },
    { when: '-- resume v=', stdout: 'missing' },
    { stdout: `resumed ${VIDEO}` },
  )
  expect(await judged('pause the video')).toMatchObject({ action: 'media_pause', outcome: `paused ${VIDEO}` })
  pass(7999)
  expect(await judged('Pause the video!')).toMatchObject({ outcome: 'duplicate' })
  expect(await Promise.all([service.undoAutoAction('auto-1'), service.undoAutoAction('auto-1')])).toEqual([
    { ok: true, id: 'auto-1' },
    { ok: false, error: 'nothing to undo' },
  ])
  await hear('play it again')
  await until(() => expect(labels()).toEqual(['paused YouTube (undone)', 'resumed YouTube']))
  expect(mac.calls('osascript').map(({ args }) => args.slice(-2))).toEqual([
    ['pause', ''],
    ['resume', VIDEO],
    ['resume', 'v=jfKfPfyJRdk'],
    ['resume', ''],
  ])
  expect(registered[0]).toMatchObject({ kind: 'auto-action', line: 'pause the video', probability: 0.9 })
})

test('a video is paused in the person’s own Chrome, although ours runs under the same name', async () => {
  const [ours, theirs] = [1, 2]
  const scripts: string[] = []
  const execute = ({ javascript }: { javascript: string }) => scripts.push(javascript) && 'false'
  const tab = { url: () => VIDEO, execute }
  const chrome = { windows: () => [{ mode: () => 'normal', tabs: () => [tab] }] }
  const systemEvents = { applicationProcesses: { whose: () => ({ unixId: () => [ours, theirs] }) } }
  const application = (id: number | string) => (id === theirs ? chrome : id === ours ? {} : systemEvents)
  const relay = await relayTo(async ([, , , script, , ...values]) => {
    const stdout = runInNewContext(`${script}\nrun(values)`, { Application: application, values })
    return { stdout, stderr: '', status: 0 }
  })
  onTestFinished(relay.close)
  const { mac, judged } = await judgeAtWork(verdict(0.9, 'play_pause_media'), { ownProcessIds: () => [ours] })
  mac.answer('osascript', { relay: relay.url })
  expect(await judged('pause the video')).toMatchObject({ outcome: `paused ${VIDEO}` })
  expect(scripts.at(-1)).toContain('pause()')
})

test('apps and tabs are brought forward, and an act that fails stops nothing', async () => {
  const { mac, judged, labels } = await judgeAtWork(verdict(0.9, 'switch_or_open_app'), {
    captureScreen: undefined,
  })
  mac.answer(
    'osascript',
    { when: 'frontmost', stdout: 'Finder\n\n\n' },
    { when: '-- budget', stdout: 'chrome:Budget 2026\n' },
    { when: '-- secret', stdout: 'error: Not allowed' },
    { stdout: 'missing' },
  )
  expect(await judged('open zoom')).toMatchObject({ action: 'app_app', screen_app: 'Finder' })
  expect(await judged('show me the secret tab')).toMatchObject({
    action: 'error',
    reason: 'error: Not allowed',
  })
  for (const words of ['go to the budget tab', 'go to -e "beep', 'close Slack']) await judged(words)
  expect(mac.calls('open')).toMatchObject([{ args: ['-a', 'zoom.us'] }])
  expect(mac.calls('osascript').at(-1)?.args.slice(-2)).toEqual(['--', '-e "beep'])
  expect(labels()).toEqual([
    'opened zoom.us',
    'switched to "Budget 2026"',
    'no tab matching "-e "beep"',
    "can't close apps yet",
  ])
})

test('a line in doubt is judged again with the next, and questions and tasks go to their lanes', async () => {
  const queueDeepJobs = vi.fn(() => [{ id: 'night-job-1', title: '', sessionAt: '', status: 'needs_user' }])
  const { judge, hear, judged, pass, said, labels, registered } = await judgeAtWork(
    verdict(0.6, 'question'),
    {
      createJobs: () => ({ ...idleJobs, queueDeepJobs }),
    },
  )
  await hear('hmm', 'Thank you. Bye.')
  expect(await judged('I wonder')).toMatchObject({ action: 'hold' })
  pass(10_001)
  expect(await judged('do you know')).toMatchObject({ action: 'hold', combined: false })
  pass(10_000)
  judge.mockResolvedValue(verdict(0.8, 'question'))
  const question = { line: 'do you know the time?', previous_lines: ['Thank you. Bye.', 'I wonder'] }
  expect(await judged('the time?')).toMatchObject({ ...question, outcome: 'answering' })
  await until(() => expect(said()).toEqual(['Noon.']))
  expect(registered).toMatchObject([{ ...question, probability: 0.8 }])
  expect(await judged('and the date?')).toMatchObject({ outcome: 'busy' })

  judge.mockResolvedValue(verdict(0.9, 'task'))
  expect(await judged('email Bob the invoice')).toMatchObject({ action: 'job', outcome: 'flagged' })
  expect(labels()).toEqual(['flagged a job for your review'])
})

test('a judge that fails or is asked too often is left alone for a minute', async () => {
  const { judge, judged, pass } = await judgeAtWork(verdict(0, 'none'), { timings: { judgeMaxPerMin: 4 } })
  const actionsOf = async (count: number) => {
    const actions = []
    while (actions.length < count) actions.push((await judged('some talk'))?.action)
    pass(60_000)
    return actions
  }
  expect(await actionsOf(5)).toEqual(['none', 'none', 'none', 'none', 'skipped_cap'])
  judge.mockRejectedValue(new Error('Down'))
  expect(await actionsOf(4)).toEqual(['judge_error', 'judge_error', 'judge_error', 'skipped_backoff'])
  expect(await actionsOf(2)).toEqual(['judge_error', 'skipped_backoff'])
})

test('in a burst requests go first and old speech is dropped, and a verdict after the stop does nothing', async () => {
  const { service, judge, hear, judgments, pass, mac } = await judgeAtWork(verdict(0, 'none'))
  const verdicts: ((verdict: JudgeVerdict) => void)[] = []
  judge.mockImplementation(() => new Promise(resolve => verdicts.push(resolve)))
  await hear('the first', 'too old')
  pass(10_001)
  await hear('some talk', 'can you pause', 'more talk', 'other talk')
  verdicts[0]!(verdict(0, 'none'))
  await until(() =>
    expect(judge.mock.calls.map(([{ line }]) => line)).toEqual(['the first', 'can you pause']),
  )
  const stopping = service.stop({ fast: true })
  verdicts[1]!(verdict(0.9, 'play_pause_media'))
  await stopping
  expect([judgments().map(({ action }) => action), mac.calls()]).toEqual([['none', 'skipped_stale'], []])
})

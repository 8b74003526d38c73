import { expect, test, vi } from 'vitest'
import type { IntegrationStatusAnswer, VoiceDesktopActionPayload } from '../../../types'
import { runParsedVoiceDesktopAction } from './desktopAction'
import { startTeamLoopFromVoice } from './startTeamLoop'

/** A main process whose person presses Cancel at the prompts of the given kinds. */
function mainProcess(...cancels: string[]) {
  const prompts: string[] = []
  const sent: VoiceDesktopActionPayload[] = []
  const bridge = {
    async createActionIntentTicket({ kind, scope }: { kind: string; scope?: string }) {
      prompts.push(scope ?? kind)
      return cancels.includes(kind)
        ? { ok: false, error: 'Action canceled.' }
        : { ok: true, ticket: `for ${kind}` }
    },
    async runVoiceDesktopAction(payload: VoiceDesktopActionPayload) {
      sent.push(payload)
      return payload.confirmHumanIntent?.ticket
        ? { ok: true, message: 'It is done.' }
        : { ok: false, code: 'confirm_human_intent_required', error: 'confirm human intent required' }
    },
    getIntegrationStatus: async (): Promise<IntegrationStatusAnswer> => ({ ok: true, status: {} }),
    setTeamHubLoopControl: vi.fn().mockRejectedValue(new Error('The disk is full.')),
    startTeamHubLoopDuration: vi.fn().mockResolvedValue({ ok: true }),
  }
  const say = (sentence: string) => runParsedVoiceDesktopAction(bridge, sentence, '/work/site', 'site')
  return { bridge, prompts, sent, say }
}

test('an action goes out once, with its own ticket and the project', async () => {
  const { say, sent } = mainProcess()
  expect(await say('open the project folder')).toBe('It is done.')
  expect(sent).toStrictEqual([
    {
      kind: 'open_folder',
      target: 'project',
      projectPath: '/work/site',
      projectId: 'site',
      confirmHumanIntent: {
        confirmed: true,
        source: 'voice-desktop-parser',
        actionKind: 'open_folder',
        issuedAt: expect.any(Number),
        ticket: 'for open_folder',
      },
    },
  ])
})

test.each([
  ['write hello to the clipboard', []],
  ['enter full screen', ['window_control']],
  ['preview the next goal', ['orchestration_run_once']],
  ['run three goals', ['orchestration_run_goal_budget', 'voice-orchestration-execute']],
  ['preview the commander for 15 mins', ['orchestration_run_duration', 'voice-orchestration-execute']],
])('"%s" asks for %j', async (sentence, asked) => {
  const { say, prompts, sent } = mainProcess()
  expect(await say(sentence)).toBe(asked.length ? 'It is done.' : undefined)
  expect(prompts).toEqual(asked)
  expect(sent[0]?.confirmAutonomyPolicy?.scope).toBe(asked[1])
})

test('a Cancel and a lost request are told as lines', async () => {
  const { say, sent, bridge, prompts } = mainProcess(
    'scroll_page',
    'orchestration_run_duration',
    'autonomy-policy',
  )
  expect(await say('scroll down')).toBe('That was not confirmed, so I did nothing.')
  await say('run three goals')
  expect(sent[1]).not.toHaveProperty('confirmAutonomyPolicy')
  // After the first Cancel there is no second question.
  await say('run the commander for 5 minutes')
  expect(prompts.at(-1)).toBe('orchestration_run_duration')
  bridge.runVoiceDesktopAction = () => Promise.reject(new Error('The window is closing.'))
  expect(await say('click here')).toBe('The window is closing.')
})

test.each<[IntegrationStatusAnswer, string[], number, string]>([
  [{ ok: true, status: { googleAds: false } }, [], 0, 'Google Ads integration is not connected.'],
  [{ ok: true }, [], 1, 'integration catalog, so I opened Google Ads.'],
  [{ ok: true }, ['open_google_ads'], 1, 'integration catalog.'],
  [{ ok: false, error: 'Offline.' }, [], 1, 'I could not verify Google Ads integration status. Offline.'],
])('Google Ads with the status %j, cancelling %j', async (status, cancels, promptCount, line) => {
  const { say, bridge, prompts } = mainProcess(...cancels)
  bridge.getIntegrationStatus = async () => status
  expect(await say('is google ads connected')).toContain(line)
  expect(prompts).toHaveLength(promptCount)
})

test.each([
  [undefined, { mode: 'infinity', intervalMinutes: 15 }],
  [{ infinite: false, minutes: 90 }, { minutes: 60 }],
  [{ infinite: false, minutes: 0 }, { minutes: 15 }],
])('the loop is switched on with %j, though resuming fails', async (options, length) => {
  const { bridge } = mainProcess()
  const refresh = vi.fn(async () => {})
  await startTeamLoopFromVoice(
    { bridge, projectPath: '/work/site', markStarting: () => () => {}, refresh },
    options,
  )
  expect(bridge.startTeamHubLoopDuration).toHaveBeenCalledWith(
    expect.objectContaining({ execute: true, ...length }),
  )
  expect(refresh).toHaveBeenCalled()
})

test('after a Cancel the loop stays paused', async () => {
  const { bridge } = mainProcess('autonomy-policy')
  const unmark = vi.fn()
  await startTeamLoopFromVoice({
    bridge,
    projectPath: '/work/site',
    markStarting: () => unmark,
    refresh: vi.fn(),
  })
  expect(bridge.setTeamHubLoopControl).not.toHaveBeenCalled()
  expect(bridge.startTeamHubLoopDuration).not.toHaveBeenCalled()
  expect(unmark).toHaveBeenCalled()
})

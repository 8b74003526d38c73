import { spawn } from 'node:child_process'
import { chmodSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { campaignRecord, missionRecord } from '../../../../test/fakes/nuvro/campaignRecord.js'
import { campaignsAtWork } from '../../../../test/support/campaignsAtWork'
import { isPidAlive } from '../../base/process/processIdentity'

const PATIENCE = { timeout: 20_000 }
const SLOW = { timeout: 60_000 }
const refusal = (error: unknown) => ({ ok: false, error })

test(
  'a question becomes a campaign, which runs until it needs the person and then until it is done',
  SLOW,
  async () => {
    const { ask, folder, env, callsOf, indexFile, read, publishLab } = campaignsAtWork()
    Object.assign(env, {
      NUVRO_HUMAN: '1',
      NUVRO_AGENT_ID: 'ada',
      NUVRO_CAMPAIGN_CLI: join(folder, 'gone.js'),
    })
    expect(await ask('draft', { folder, goal: '--why  do\nbeans wilt?' })).toMatchObject({
      draft: {
        id: 'cmp-why-do-beans-wilt',
        passed: false,
        score: { pass: 0, total: 3 },
        checks: [{ ok: false }, {}, {}],
      },
    })
    const plan = { folder, goal: 'Beans', lead: 'builder', judge: 'npm test', budget: 1000, wrongIf: 'never' }
    expect(await ask('start', plan)).toEqual({ ok: true, id: 'cmp-beans', installed: true })
    expect(callsOf('campaign start')[0]?.args.join(' ')).toBe(
      'campaign start Beans --judge npm test --owner builder --seat validator:review --budget 1000 --id cmp-beans --json',
    )
    expect(read('nuvro/team/validator/MEMBER.md')).toContain('Checks the work and its proof')
    expect(statSync(indexFile).mode & 0o777).toBe(0o600)

    await ask('run', { engine: 'codex', shifts: true })
    await expect
      .poll(() => ask('view'), PATIENCE)
      .toMatchObject({
        ...{ working: false, stopped: null, engine: 'codex', live: [] },
        turn: [
          { kind: 'decide', askId: 'ask-1' },
          { text: 'Builder finished a mission (kept): The measurements are written down now.' },
        ],
      })
    await ask('seen', { key: 'learn:cmp-beans-m1' })
    expect(await ask('answer', { askId: 'ask-1', text: '-1 is fine' })).toEqual({ ok: true })
    expect(await ask('view')).toMatchObject({ turn: [] })
    expect(publishLab).not.toHaveBeenCalled()

    expect(await ask('set-world-lab', { slug: ' Acme ', public: 'true' })).toEqual({
      ok: true,
      slug: 'acme',
      public: false,
    })
    await ask('run', { engine: 'unheard of' })
    await expect
      .poll(() => ask('view'), PATIENCE)
      .toMatchObject({
        turn: [{}, {}, { key: 'learn:done', text: 'The test passes now. “Beans” is done.' }],
      })
    await expect
      .poll(() => publishLab.mock.lastCall)
      .toMatchObject(['acme', { state: 'done', public: false }, expect.any(Function)])
    expect(callsOf('campaign run')[1]?.args.slice(-6).join(' ')).toBe('--runner codex --work 50m --break 10m')
    const senders = ['start', 'run', 'show'].map(command => callsOf(`campaign ${command}`)[0]?.env)
    expect(senders.map(env => [env?.NUVRO_HUMAN, env?.NUVRO_AGENT_ID].join(''))).toEqual(['1', '', ''])
  },
)

test(
  'the town is shown the work of whoever has wanted that, and of nobody else who signs in',
  SLOW,
  async () => {
    const { ask, lay, publishLab, whoIsIn } = campaignsAtWork()
    lay()
    const settles = () => new Promise(resolve => setTimeout(resolve, 50))
    await ask('set-world-lab', { slug: 'acme', public: true })
    whoIsIn.mockResolvedValue('ben')
    expect([await ask('world-lab'), await ask('view')]).toMatchObject([
      { slug: '', public: false },
      { ok: true },
    ])
    await settles()
    expect(publishLab).not.toHaveBeenCalled()
    whoIsIn.mockResolvedValue('ann')
    await ask('view')
    await expect.poll(() => publishLab.mock.lastCall?.[1]).toMatchObject({ public: true })
    // It may be sent later.
    whoIsIn.mockResolvedValue('ben')
    expect(await publishLab.mock.lastCall?.[2]()).toBe(false)
  },
)

test('two presses start one run, which a later launch still knows, pauses and clears', SLOW, async () => {
  const { ask, lay, launch, home, entries, env, callsOf } = campaignsAtWork()
  lay({ title: 'sleeps' })
  expect(await Promise.all([ask('run'), ask('run')])).toEqual([{ ok: true }, { ok: true, already: true }])
  expect(readFileSync(join(home, 'logs/cmp-beans.log'), 'utf8').match(/run started/g)).toHaveLength(1)

  const later = launch()
  await expect
    .poll(() => later.ask('list'), PATIENCE)
    .toMatchObject({ campaigns: [{ working: true, campaign: { state: 'running' } }] })
  expect(await later.ask('control', { verb: 'clear' })).toEqual(
    refusal(expect.stringContaining('Pause it before')),
  )
  await later.ask('control', { verb: 'pause' })
  await expect.poll(() => isPidAlive(entries()[0].pid), PATIENCE).toBe(false)

  env.FAKE_NUVRO_OLDER = '1'
  lay({ missions: ['m1', 'm2'].map(id => missionRecord({ id, status: 'running', estimate_usd: 0.5 })) })
  expect(await later.ask('control', { verb: 'clear' })).toEqual({ ok: true, cleared: 2 })
  const ends = callsOf('campaign event').map(({ args }) => JSON.parse(args[5]!))
  expect(ends.map(({ outcome, cost_usd }) => [outcome, cost_usd])).toEqual([
    ['fault', 0.5],
    ['failed', 0.5],
    ['failed', 0.5],
  ])
})

test.each([
  ['with', 'Thu Jan  1 00:00:00 1970'],
  ['without', undefined],
])(
  'a stranger who got the id of a run recorded %s its start time is left alone',
  SLOW,
  async (_, pidStartedAt) => {
    const { ask, lay } = campaignsAtWork()
    const stranger = spawn('sleep', ['60'], { detached: true })
    onTestFinished(() => void stranger.kill())
    lay({}, { pid: stranger.pid, pidStartedAt })
    expect(await ask('list')).toMatchObject({ campaigns: [{ working: false }] })
    expect(await ask('control', { verb: 'stop' })).toEqual({ ok: true })
    expect(stranger.signalCode).toBeNull()
  },
)

test(
  'a missing tool is told and looked for again, and one that can’t start any more is no run',
  SLOW,
  async () => {
    const { ask, lay, tool, env, home, write } = campaignsAtWork()
    lay()
    tool.fail({ 'campaign help': 'does nothing' })
    expect(await ask('status')).toEqual(refusal(expect.stringContaining('(nuvro campaign). Update nuvro')))
    env.NUVRO_CAMPAIGN_CLI = join(home, 'nuvro')
    write(env.NUVRO_CAMPAIGN_CLI, '#!/bin/sh\necho campaign new, campaign answer\n')
    chmodSync(env.NUVRO_CAMPAIGN_CLI, 0o755)
    expect(await ask('status')).toEqual({ ok: true, cli: env.NUVRO_CAMPAIGN_CLI })
    expect(await ask('view')).toEqual(refusal('nuvro campaign did not answer.'))
    rmSync(env.NUVRO_CAMPAIGN_CLI)
    expect(await ask('run')).toEqual(refusal(expect.stringContaining('ENOENT')))
  },
)

test('a broken index is set aside, and a test that passes already starts nothing', SLOW, async () => {
  const { ask, folder, home, indexFile, write, entries } = campaignsAtWork()
  write(indexFile, '{"campaigns": [{"id": "cmp-old"')
  const plan = { folder, goal: 'Beans', lead: 'validator' }
  expect(await ask('start', { ...plan, judge: 'true' })).toMatchObject({ ok: false, refused: true })
  expect(await ask('start', { ...plan, judge: 'false' })).toMatchObject({ ok: true, installed: false })
  expect(entries()).toMatchObject([{ id: 'cmp-beans' }])
  const aside = readdirSync(home).find(name => name.includes('unreadable'))
  expect(readFileSync(join(home, aside!), 'utf8')).toContain('cmp-old')
})

test.each([
  ['start', { folder: '/elsewhere' }, 'Pick the folder in Nuvro first.'],
  ['toString', {}, 'Unknown Zero Dizevudi request.'],
  ['draft', { goal: 'x'.repeat(301) }, 'The question needs to be one sentence.'],
  ['start', { goal: 'Beans', lead: '../up', judge: 'x' }, 'Pick a lead.'],
  ['start', { goal: 'Beans', lead: 'ada', judge: ' ' }, 'The campaign needs one check.'],
  ['note', { id: '../up', rule: 'Be kind.' }, 'That campaign is not on this computer anymore.'],
  ['note', { rule: '** __' }, 'The rule is empty.'],
  ['answer', { askId: 'a b', text: 'Yes' }, 'Say your answer first.'],
  ['control', { verb: 'delete' }, 'Unknown control.'],
  ['set-world-lab', { slug: 'two words' }, 'Use a business name with letters, numbers and dashes.'],
])('%s with %j is refused before the tool is asked', async (op, fields, error) => {
  const { ask, lay, folder, tool } = campaignsAtWork()
  lay()
  expect(await ask(op, { folder, ...fields })).toEqual(refusal(error))
  expect(tool.calls()).toEqual([])
})

test('the halls of a folder are ordered by state, and show only what is sound', SLOW, async () => {
  const { campaigns, folder, tool } = campaignsAtWork()
  const odd = {
    id: 'cmp-odd',
    title: 'First one. Second.',
    state: 'odd',
    owner: 'A b',
    last_judge: { reading: 1.2 },
  }
  const busy = {
    state: 'running',
    missions: [missionRecord({ status: 'running' })],
    last_judge: { reading: '0.5' },
  }
  tool.answer({
    'campaign list': { prints: { ok: true, campaigns: [odd, { id: 'x' }, campaignRecord(busy)] } },
  })
  expect(await campaigns.projectCampaigns(folder)).toMatchObject({
    campaigns: [
      { id: 'cmp-beans', inside: ['builder'], reading: 0.5 },
      { title: 'First one.', state: 'resting', owner: null, reading: null, asks: 0 },
    ],
  })
  tool.answer({ 'campaign list': { prints: 'no' } })
  expect(await campaigns.projectCampaigns(folder)).toEqual(refusal('Campaigns unavailable'))
})

/**
 * Campaigns, each a record in `nuvro/campaigns/<id>/campaign.json`. Every test has three checks, and every mission makes
 * one more pass; after the first, the team has a question. A run of a campaign whose title begins with "sleeps" stays in
 * its mission for ever. FAKE_CAMPAIGN_STEP_MS slows the steps down for somebody who watches.
 */
import { appendFileSync, existsSync, mkdirSync, readdirSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import { campaignRecord, missionRecord } from '../campaignRecord.js'
import { args, option, print, readJson, writeJson } from '../tool.js'

const CHECKS = ['The measurements are written down', 'The cause is named', 'A second trial agrees']
const OBJECTIVES = ['Measure how things stand today', 'Change one thing and compare', 'Repeat the trial']
const fileOf = id => `nuvro/campaigns/${id}/campaign.json`

export const commands = {
  'campaign help': () =>
    console.log('nuvro campaign new <question>\nnuvro campaign answer <id> <ask> <text>'),
  'campaign new': draft,
  'campaign start': start,
  'campaign run': run,
  'campaign list': list,
  'campaign show': () => print({ ok: true, campaign: named(), next: null }),
  'campaign judge': changing(campaign => ({ reading: judge(campaign) })),
  'campaign pause': changing(campaign => void Object.assign(campaign, { state: 'paused' })),
  'campaign resume': changing(campaign => void Object.assign(campaign, { state: 'resting' })),
  'campaign stop': changing(
    campaign => void Object.assign(campaign, { state: 'done', stop_reason: 'stopped' }),
  ),
  'campaign answer': changing(campaign => {
    if (!campaign.asks.some(({ id }) => id === args[3])) refuse(`no ask ${args[3]}`)
    if (!process.env.NUVRO_HUMAN) refuse('only a person answers an ask')
    words(4)
    Object.assign(campaign, { asks: [], state: 'resting' })
  }),
  'campaign event': changing(campaign => {
    const { mission_id, outcome, reason } = JSON.parse(option('--data'))
    if (outcome === 'fault' && process.env.FAKE_NUVRO_OLDER) refuse('bad_outcome: fault')
    Object.assign(
      campaign.missions.find(({ id }) => id === mission_id),
      { status: 'ended', outcome, reason },
    )
    campaign.state = 'resting'
  }),
}

function refuse(error) {
  print({ ok: false, error })
  process.exit(1)
}

const words = at => (args[at].startsWith('-') ? refuse(`unknown option ${args[at]}`) : args[at].trim())
const named = () => readJson(fileOf(args[2])) ?? refuse(`no campaign ${args[2]}`)
const save = campaign => writeJson(fileOf(campaign.id), campaign)
const idOf = title =>
  `cmp-${title
    .toLowerCase()
    .match(/[a-z0-9]+/g)
    ?.join('-')
    .slice(0, 40)}`

function changing(change) {
  return () => {
    const campaign = named()
    const answer = change(campaign)
    save(campaign)
    print({ ok: true, ...answer })
  }
}

function readingAt(pass) {
  const output_tail = CHECKS.map((check, at) => `${at < pass ? '✓' : '✗'} ${check}`).join('\n')
  return { passed: pass >= CHECKS.length, summary: `pass ${pass}, fail ${CHECKS.length - pass}`, output_tail }
}

function judge(campaign) {
  const reading = readingAt(campaign.missions.filter(({ outcome }) => outcome === 'kept').length)
  campaign.judge_runs++
  campaign.last_judge = { passed: reading.passed }
  campaign.answer.text = reading.summary
  return reading
}

function draft() {
  const title = words(2)
  const why = 'It looks for measurements, a cause, and a second trial that agrees.'
  print({
    ok: true,
    draft: { id: idOf(title), title, judge: 'node --test findings.test.js', why },
    reading: readingAt(0),
  })
}

function start() {
  const title = words(2)
  if (option('--judge') === 'true') refuse('already done: a campaign’s judge fails first')
  const total = Number(option('--budget') ?? 10)
  const campaign = campaignRecord({
    id: option('--id') ?? idOf(title),
    title,
    judge: option('--judge'),
    owner: option('--owner'),
    bet: option('--bet') && { text: option('--bet'), wrong_if: option('--wrong-if') },
    budget: { total, spent: 0, reserved: 0, available: total },
  })
  judge(campaign)
  save(campaign)
  print({ ok: true, campaign })
}

function list() {
  const ids = existsSync('nuvro/campaigns') ? readdirSync('nuvro/campaigns') : []
  print({ ok: true, campaigns: ids.flatMap(id => readJson(fileOf(id)) ?? []) })
}

async function run() {
  const campaign = named()
  const stop = reason => console.log(`stopped after ${campaign.missions.length} steps: ${reason}`)
  if (campaign.missions.some(({ status }) => status === 'running')) return stop('waiting: missions running')
  while (['resting', 'running', 'queued'].includes(campaign.state)) {
    await doMission(campaign)
    const { passed, summary } = judge(campaign)
    console.log(`judge ${passed ? 'passed' : 'failed'}: ${summary}`)
    const ask = { id: 'ask-1', question: 'May we change one thing at a time, even if it takes longer?' }
    if (passed) Object.assign(campaign, { state: 'done', stop_reason: 'judge_passed' })
    else if (campaign.missions.length === 1) Object.assign(campaign, { state: 'needs_you', asks: [ask] })
    save(campaign)
  }
  stop({ done: 'finished', needs_you: 'needs you' }[campaign.state] ?? campaign.state)
}

async function doMission(campaign) {
  const { id, owner, missions, budget } = campaign
  const at = missions.filter(({ outcome }) => outcome === 'kept').length
  const mission = missionRecord({ id: `${id}-m${missions.length + 1}`, member: owner, status: 'running' })
  const receipt_path = `nuvro/runs/${mission.id}.json`
  mkdirSync('.nuvro/state', { recursive: true })
  const line = { id: mission.id, objective: OBJECTIVES[at], owner, status: 'complete', receipt_path }
  appendFileSync('.nuvro/state/missions.jsonl', `${JSON.stringify(line)}\n`)
  missions.push(mission)
  save(Object.assign(campaign, { state: 'running' }))

  for (const step of ['reading README.md', 'editing trial.ts', 'running: npm test', 'writing FINDINGS.md']) {
    console.log(`${owner} ${new Date().toTimeString().slice(0, 5)} ${step}`)
    await pause(
      campaign.title.startsWith('sleeps') ? 600_000 : Number(process.env.FAKE_CAMPAIGN_STEP_MS ?? 0),
    )
  }
  writeJson(receipt_path, { render: { card: { headline: `**${CHECKS[at]}** now.` } } })
  Object.assign(mission, { status: 'ended', outcome: 'kept', cost_usd: 0.75, steps: 4, kept: 1 })
  Object.assign(budget, { spent: budget.spent + 0.75, available: budget.available - 0.75 })
}

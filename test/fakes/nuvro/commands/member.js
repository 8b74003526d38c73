/** A member's goals, its wake decision and its loop. A loop here is one wake and no work: engines have other stand-ins. */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { args, fail, hasFlag, option, print, readJson, readText, writeJson } from '../tool.js'

const slug = args[2]
const ownFile = name => `nuvro/team/${slug}/${name}`
const loopFile = kind => `.nuvro/state/member-loops/${slug}.${kind}.json`
const NO_MISSION = { needs_user: true, ask: 'What should this member work toward?' }

export const commands = {
  'member goal': ofMember(() => setGoal(args[3], { source: 'human', why: option('--why') })),
  'member goal-from-mission': ofMember(goalFromMission),
  'member review': ofMember(review),
  'member wake': ofMember(wake),
  'member loop': ofMember(loop),
  'member alive': ofMember(loop),
}

function ofMember(command) {
  return () => {
    if (!existsSync(ownFile('MEMBER.md'))) fail(`no member "${slug}"`)
    print({ ok: true, member: slug, ...command() })
  }
}

/** A known title brings back that goal. */
function setGoal(title, fields) {
  const goals = readGoals()
  const known = goals.find(goal => goal.title === title)
  const goal = known ?? {
    id: `goal-${randomUUID().slice(0, 8)}`,
    title,
    mission_id: null,
    experiments: [],
    ...fields,
  }
  for (const other of goals) if (other.status === 'active') other.status = 'superseded'
  goal.status = 'active'
  writeGoals(known ? goals : [...goals, goal])
  return { action: known ? 'goal_updated' : 'goal_created', goal }
}

function goalFromMission() {
  const goal = activeGoal()
  if (goal) return { action: 'goal_kept', goal }
  return northStar() ? setGoal(northStar(), { source: 'mission' }) : NO_MISSION
}

function review() {
  const goals = readGoals()
  const experiment = experimentsOf(goals).find(({ id }) => id === args[3]) ?? fail(`no experiment ${args[3]}`)
  const value = option('--value') && Number(option('--value'))
  Object.assign(experiment, {
    status: hasFlag('--accept') ? 'accepted' : 'discarded',
    proof: option('--proof'),
  })
  writeGoals(goals)
  return { experiment, value }
}

function wake() {
  const created_at = new Date().toISOString()
  const receipt_path = resolve(`nuvro/runs/member-wake-${slug}-${created_at.replace(/[:.]/g, '-')}.json`)
  const receipt = {
    needs_user: false,
    ...decide(),
    active_goal: activeGoal() ?? null,
    created_at,
    receipt_path,
  }
  writeJson(receipt_path, receipt)
  return receipt
}

function decide() {
  if (!northStar()) return { decision: 'stop', reason: 'missing_north_star', ...NO_MISSION }
  const open = experimentsOf(readGoals()).find(({ status }) => status === 'proposed' || status === 'blocked')
  if (!open) return { decision: 'tick', reason: activeGoal() ? 'active_goal' : 'mission' }
  return {
    decision: open.status === 'blocked' ? 'ask' : 'wait',
    reason: `open_experiment_${open.status}`,
    needs_user: open.status === 'blocked',
    ask: open.block?.ask ?? null,
    current_experiment: open,
    next_command: `nuvro member review ${slug} ${open.id} --accept`,
  }
}

function loop() {
  if (hasFlag('--stop')) writeJson(loopFile('stop'), { member: slug, requested_at: new Date().toISOString() })
  if (existsSync(loopFile('stop'))) return { status: 'stopped' }
  if (hasFlag('--status')) return { status: 'idle', latest: readJson(loopFile('latest')) ?? null }
  if (hasFlag('--execute') && !hasFlag('--confirm-autonomy-policy'))
    fail('--execute needs --confirm-autonomy-policy')
  const { decision, receipt_path } = wake()
  const latest = {
    status: 'completed',
    finished_at: new Date().toISOString(),
    decisions: { [decision]: 1 },
    tick_receipts: [receipt_path],
  }
  writeJson(loopFile('latest'), latest)
  return latest
}

const northStar = () => /^## North Star\s+([^#<\s].*)/im.exec(readText(ownFile('MISSION.md')))?.[1]

const readGoals = () => readJson(ownFile('goals.json'))?.goals ?? []

const activeGoal = () => readGoals().find(({ status }) => status === 'active')

const experimentsOf = goals => goals.flatMap(goal => goal.experiments ?? [])

function writeGoals(goals) {
  const updated_at = new Date().toISOString()
  writeJson(ownFile('goals.json'), { schema: 'nuvro.member_goals.v1', member: slug, updated_at, goals })
}

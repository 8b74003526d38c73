/** A task is open, then claimed, then in review with its proof, and done when that is accepted. */
import { actor, isClosed, openTaskStore, record, refuse } from '../taskStore.js'
import { args, hasFlag, option, print } from '../tool.js'

const REVIEW_STATES = {
  'needs-agent': { step_action: 'review_chat', safe_for_agent: true },
  'human-accept-waiting': { step_action: 'human_accept_waiting', safe_for_agent: false },
}

const verbs = {
  list,
  ls: list,
  status: list,
  search: ({ tasks }) => print({ ok: true, tasks: tasks.filter(({ title }) => title.includes(args[2])) }),
  show: ({ named }) => print({ ok: true, ...named() }),
  page: ({ named }) => print({ ok: true, page: pageOf(named()) }),
  current: select,
  queue: select,

  new: ({ add, commit }) =>
    commit({ task: add(args[2], { tag: option('--tag'), goal_id: option('--goal-id') ?? undefined }) }),
  delegate,
  say: ({ named, commit }) => commit({ task: record(named(), 'message', { content: args[3] }) }),
  note: ({ named, commit }) => commit({ task: record(named(), 'message', { content: args[3] }) }),
  reopen: ({ named, commit }) =>
    commit({ task: record(named(), 'reopened', { content: option('--reason') }, { status: 'open' }) }),
  claim: change(task => {
    if (task.claimed_by && task.claimed_by !== actor())
      refuse('already_claimed', `the task is claimed by ${task.claimed_by}`)
    record(task, 'claimed', {}, { status: 'claimed', claimed_by: actor() })
  }),
  release: change(task => {
    if (task.claimed_by !== actor()) refuse('invalid_state', `the task is not claimed by ${actor()}`)
    record(task, 'released', {}, { status: 'open', claimed_by: null })
  }),
  backlog: change(task => {
    record(task, 'backlogged', { content: option('--reason') }, { status: 'open', claimed_by: null })
    return { action: 'backlogged' }
  }),
  done: change(task => {
    record(task, 'completed', {}, { status: hasFlag('--failed') ? 'failed' : 'done', done_at: Date.now() })
  }),
  finish: change(task => {
    const review = { ...evidence(), approval_status: 'pending' }
    record(task, 'completed', evidence(), { status: 'review', review })
  }),
  revise: change(task => {
    const review = { ...task.review, approval_status: 'revise' }
    const status = task.claimed_by ? 'claimed' : 'open'
    record(task, 'revision_requested', { content: option('--note') }, { status, review })
  }),
  review(store) {
    const task = accept(store.named(), { ...evidence(), reward: Number(option('--reward')) })
    const next = hasFlag('--create-next') && task.review.next_task ? followUp(store, task) : null
    store.commit({ task, next_task_id: next?.id })
  },
  'review-chat': reviewChat,
  'continue-work': continueWork,
  'auto-accept-certified': acceptCertified,
}

export const commands = Object.fromEntries(
  Object.entries(verbs).map(([verb, run]) => [`task ${verb}`, () => run(openTaskStore())]),
)

function list({ tasks, projection }) {
  const listed = hasFlag('--all') ? tasks : tasks.filter(task => !isClosed(task))
  print({ ok: true, tasks: listed.filter(isOfGoal), projection: projection() })
}

function select({ tasks }) {
  const fits = (name, value) => !hasFlag(name) || option(name) === value
  const items = tasks
    .filter(task => hasFlag('--all') || !isClosed(task))
    .filter(isOfGoal)
    .filter(task => fits('--tag', task.tag) && fits('--status', task.status))
    .filter(task => fits('--review-state', reviewStateOf(task)))
    .filter(task => !task.claimed_by || fits('--as', task.claimed_by))
    .slice(0, Number(option('--limit') ?? Infinity))
  const [selected = null] = items
  const found = { selected, page: selected && pageOf(selected) }
  const capabilities = {
    schema: 'nuvro.task_capabilities.v1',
    filters: { review_state: { cli_flag: '--review-state', accepted: Object.keys(REVIEW_STATES) } },
    current_step: { lanes: REVIEW_STATES },
  }
  print({ ok: true, ...found, capabilities, current: found, queue: { items } })
}

function reviewStateOf({ status, review }) {
  if (status !== 'review') return null
  return review?.agent_certified ? 'human-accept-waiting' : 'needs-agent'
}

function isOfGoal(task) {
  return !hasFlag('--goal-id') || task.goal_id === option('--goal-id')
}

function pageOf(task) {
  const chat = { recent_messages: task.messages ?? [] }
  return { schema: 'nuvro.task_page.v1', task, chat, stage: { current: task.status }, review: task.review }
}

function delegate({ add, commit }) {
  const [owner, via] = [option('--to'), option('--via')]
  const task = add(args[2], { tag: option('--tag'), metadata: { assigned_to: owner, delegate_via: via } })
  if (hasFlag('--note')) record(task, 'message', { content: option('--note') })
  commit({ task, owner, via })
}

/** For open tasks. The fields from `apply` are added to the answer. */
function change(apply) {
  return ({ named, commit }) => {
    const task = named()
    if (isClosed(task)) refuse('already_done', `the task is ${task.status}`)
    commit({ task, ...apply(task) })
  }
}

function evidence() {
  return { proof: option('--proof'), lesson: option('--lesson'), next_task: option('--next') }
}

function accept(task, verdict) {
  const review = { ...task.review, ...verdict, approval_status: 'accepted' }
  return record(task, 'reviewed', verdict, { status: 'done', done_at: Date.now(), review })
}

function followUp({ add }, { id, tag, review }) {
  return add(review.next_task, { tag, lineage: { parent_task_id: id } })
}

function reviewChat({ named, commit }) {
  const task = named()
  const contract = {
    schema: 'nuvro.task_review_chat.v1',
    codex_prompt: `Check the proof of "${task.title}".`,
    task: { id: task.id, title: task.title, status: task.status },
    review: task.review,
  }
  if (hasFlag('--dry-run')) return print({ ok: true, task_id: task.id, appended: false, contract, task })
  record(task, 'message', { content: contract.codex_prompt })
  commit({ task, appended: true, version: task.current_version, contract })
}

function continueWork(store) {
  const parent = store.named()
  if (!parent.review?.next_task) refuse('invalid_state', 'the task names no next task')
  const known = store.tasks.find(({ lineage }) => lineage?.parent_task_id === parent.id)
  const next_task = known ?? followUp(store, parent)
  const ids = { task_id: parent.id, parent_task_id: parent.id, next_task_id: next_task.id }
  store.commit({ ...ids, action: 'continue_work', created: !known, parent, next_task })
}

function acceptCertified({ tasks, commit }) {
  const waiting = tasks.filter(({ status }) => status === 'review')
  const results = waiting
    .filter(({ review }) => review?.agent_certified)
    .slice(0, Number(option('--limit') ?? Infinity))
    .map(task => ({ task_id: accept(task, { reward: 1 }).id }))
  const [accepted, scanned] = [results.length, waiting.length]
  const summary = { accepted, scanned, skipped: scanned - accepted, failed: 0 }
  commit({ action: 'auto_accept_certified', ...summary, summary, results })
}

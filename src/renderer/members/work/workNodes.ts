/** The sidebar's list of live work. Many helpers of one chat are one swarm there, and one error told many times is one line. */

import { HOUR_MS } from '../../../lib/base/durations'
import { sum } from '../../../lib/base/statistics'
import type { ChatHelperStatus } from '../../../types'
import type { HelperRow } from '../../chat/activity/chatActivity'
import type { WorkRow } from './workRows'

const SWARM_FROM = 3

/** How long a node stays after its last news. */
const TTL_MS = { working: Number.POSITIVE_INFINITY, needs_call: HOUR_MS, failed: 600_000, done: 120_000 }

export interface WorkNode {
  id: string
  kind: 'helper' | 'swarm' | 'task' | 'chat'
  state: keyof typeof TTL_MS
  name: string
  verb: string
  slug?: string
  projectId?: string
  projectName?: string
  startedAt?: number
  updatedAt: number
  ttlMs: number
  errorCount?: number
  errorGroupKey?: string
  groupLabel?: string
  /** A helper's answer. */
  response?: string
  target: {
    type: string
    nodeId?: string
    threadId?: string
    slug?: string
    taskId?: string
    projectId?: string
  }
  scope?: string
  rollup?: { total: number; running: number; done: number; blocked: number }
  children?: WorkNode[]
}

/** Teammates have their rows in the roster, so only what works beside them is listed. */
export function liveWorkNodes(
  projectId: string,
  rows: readonly WorkRow[],
  helpers: readonly HelperRow[],
  now: number,
): WorkNode[] {
  const nodes = [
    ...rows.filter(row => !row.memberDetails).map(row => nodeOfRow(row, projectId)),
    ...helpers.flatMap(nodeOfHelper),
  ].filter(({ updatedAt, ttlMs }) => now - updatedAt < ttlMs)
  return groupHelperSwarms(groupFailedWorkNodes(nodes), projectId)
}

export function groupFailedWorkNodes(nodes: readonly WorkNode[]): WorkNode[] {
  const keyOf = ({ state, errorGroupKey }: WorkNode) => state === 'failed' && errorGroupKey
  return nodes.flatMap(node => {
    const key = keyOf(node)
    const group = key ? nodes.filter(other => keyOf(other) === key) : []
    if (group.length < 2) return node
    if (group[0] !== node) return []
    const errorCount = weightOf(group)
    const name = `${errorCount} failed · same error`
    return { ...node, id: `${node.kind}:errors:${key}`, name, errorCount, updatedAt: latestOf(group) }
  })
}

export function groupHelperSwarms(nodes: readonly WorkNode[], scope: string): WorkNode[] {
  const helpers = nodes.filter(({ kind }) => kind === 'helper')
  const groups = [...new Set(helpers.map(({ target }) => target.threadId))]
    .map(threadId => helpers.filter(({ target }) => target.threadId === threadId))
    .filter(group => group.length >= SWARM_FROM)
  const folded = new Set(groups.flat())
  return [...groups.map(group => swarmOf(group, scope)), ...nodes.filter(node => !folded.has(node))]
}

export interface WorkNodeWays {
  /** Shows or hides what the node holds, in place. */
  toggle(id: string): void
  openChat(threadId: string, slug?: string, projectId?: string): void
  openTask(taskId: string, label: string): void
  openMember(slug: string): void
  closeList(): void
}

export function openWorkNode({ id, kind, name, verb, response, target }: WorkNode, ways: WorkNodeWays): void {
  if (kind === 'swarm' || (kind === 'helper' && response)) return void ways.toggle(id)
  if (target.threadId) ways.openChat(target.threadId, target.slug, target.projectId)
  else if (target.taskId) ways.openTask(target.taskId, verb || name)
  else if (target.slug) ways.openMember(target.slug)
  else return
  ways.closeList()
}

function swarmOf(children: WorkNode[], scope: string): WorkNode {
  const { groupLabel, slug, projectId, projectName, target } = children[0]!
  const { threadId } = target
  const count = (wanted: WorkNode['state']) => weightOf(children.filter(({ state }) => state === wanted))
  const [running, done, blocked, failed] = [
    count('working'),
    count('done'),
    count('needs_call'),
    count('failed'),
  ]
  const total = weightOf(children)
  const state = (['working', 'needs_call', 'failed'] as const).find(count) ?? 'done'
  const id = threadId ? `swarm:thread:${threadId}` : `swarm:${scope}`
  return {
    id,
    kind: 'swarm',
    state,
    name: threadId ? `${groupLabel || 'Chat'} swarm` : `${total} helpers`,
    verb: [
      `${done}/${total} done`,
      `${running} running`,
      blocked && `${blocked} blocked`,
      failed && `${failed} failed`,
    ]
      .filter(Boolean)
      .join(' · '),
    slug: threadId && slug,
    projectId,
    projectName,
    startedAt: Math.min(...children.map(({ startedAt, updatedAt }) => startedAt ?? updatedAt)),
    updatedAt: latestOf(children),
    ttlMs: TTL_MS[state],
    scope,
    rollup: { total, running, done, blocked },
    children,
    target: { type: 'swarm', nodeId: id, threadId, projectId },
  }
}

const ROW_STATES = {
  running: 'working',
  needs_you: 'needs_call',
  blocked: 'needs_call',
  finished: 'done',
  stopped: 'failed',
} as const

function nodeOfRow(row: WorkRow, projectId: string): WorkNode {
  const { key, who, what, result, slug, threadId, taskId, startedAt, at = 0 } = row
  const kind = key.startsWith('task:') ? 'task' : 'chat'
  const state = ROW_STATES[row.state]
  return {
    id: key,
    kind,
    state,
    name: who,
    verb: what,
    slug,
    projectId,
    startedAt,
    updatedAt: at,
    ttlMs: TTL_MS[state],
    errorGroupKey: result,
    target: { type: kind, threadId, slug, taskId, projectId },
  }
}

/** A helper that was stopped, or got lost, isn't shown. */
const HELPER_STATES: Partial<Record<ChatHelperStatus, WorkNode['state']>> = {
  starting: 'working',
  working: 'working',
  finished: 'done',
  failed: 'failed',
}

function nodeOfHelper({
  helper,
  threadId,
  threadTitle,
  teamMember: slug,
  projectId,
  projectName,
}: HelperRow) {
  const { id, model, task, response, startedAt, endedAt } = helper
  const state = HELPER_STATES[helper.status]
  if (!state) return []
  const node: WorkNode = {
    id: `helper:${threadId}:${id}`,
    kind: 'helper',
    state,
    name: model || 'Helper',
    verb: task,
    slug,
    projectId,
    projectName,
    startedAt,
    updatedAt: endedAt ?? startedAt ?? 0,
    ttlMs: TTL_MS[state],
    errorGroupKey: response,
    groupLabel: threadTitle,
    response,
    target: { type: 'helper', threadId, slug, projectId },
  }
  return [node]
}

const weightOf = (nodes: readonly WorkNode[]): number => sum(nodes.map(({ errorCount = 1 }) => errorCount))
const latestOf = (nodes: readonly WorkNode[]): number => Math.max(...nodes.map(({ updatedAt }) => updatedAt))

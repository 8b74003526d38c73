/** The members behind a feed: who is on, asking them for cards, and giving a project its first team. */
import type { FeedPingReason } from '../../types'
import { type Fields, listOf, numberOf } from '../base/json/fields'
import { sum } from '../base/statistics'
import { capitalizeLabel } from '../base/text/capitalizeLabel'
import { listProjectNuvroDirs } from '../docs/projectNotes/subjectFolders'
import { projectedBudgetHold } from '../memberRuns/spend/spendLedger'
import { onlyMembers } from '../members/memberFiles'
import type { FolderTrust } from '../security/folderTrust/folderTrust'
import { answered, type FeedAnswer, failed, NO_PROJECT, NOT_READY, NOT_TRUSTED } from './answers'
import { post, put } from './business/backendCall'
import type { Heartbeat } from './heartbeat'
import { goalText, safeMemberName } from './inputs'
import { type Operation, type OperationNeeds, plainRead } from './operation'
import { type FeedSetup, noticingHired } from './setup'
import { type KeyedSource, type LocalSource, localSource } from './source'
import type { ResolveRoot } from './tool/commandRunner'
import type { FeedTool } from './tool/feedTool'
import { toMemberSlug } from './view/conversation'
import { normalizeFeedMembers } from './view/read/answers'

const PING_REASONS: FeedPingReason[] = ['scroll', 'heartbeat', 'event', 'refresh', 'more']
const AUTO_OFF = { ...failed(403), autoOff: true }

export interface TeamNeeds {
  heartbeat: Heartbeat
  setupFlow: FeedSetup
  resolveRoot: ResolveRoot
  /** False in copies of the application that agents and self-tests start. */
  autoStartAllowed: boolean
  folderTrust: FeedTrust
  mayTeamWork: (projectPath: string) => Promise<boolean>
}

export interface OutOfMoney {
  /** One of those who have spent it. */
  member: string
  others: string[]
}

export type FeedTrust = Pick<FolderTrust, 'mayTeamWork' | 'noteHired' | 'trustForTeam'>

export function createTeam(
  needs: OperationNeeds,
  { heartbeat, setupFlow, resolveRoot, autoStartAllowed, folderTrust, mayTeamWork }: TeamNeeds,
) {
  const { tool, remote, logTelemetry } = needs

  /** In an untrusted folder, automatic rounds don't begin, without a word. */
  const mayBegin = async (source: KeyedSource): Promise<boolean> =>
    source.kind === 'cloud' || mayTeamWork(source.projectPath)

  const readMembers = plainRead(needs, 'members')

  /**
   * Set if a member whom the round would ask has spent today's money. The tool doesn't know the limits, so the `others`
   * are then asked one by one. Without `words` it asks all who are on.
   */
  async function outOfMoney(source: KeyedSource, words: string[]): Promise<OutOfMoney | undefined> {
    const root = source.kind === 'local' && (await resolveRoot(source.projectPath))
    if (!root) return undefined
    const team = await listProjectNuvroDirs(root, 'team')
    const holds = await Promise.all(team.map(name => projectedBudgetHold(root, name)))
    const spent = team.filter((_, index) => holds[index]).map(toMemberSlug)
    if (spent.length === 0) return undefined
    const asked = words.length > 0 ? words : awake(await readMembers(source))
    const others = asked.filter(name => !spent.includes(toMemberSlug(name)))
    const [member] = asked.filter(name => !others.includes(name))
    return member === undefined ? undefined : { member, others }
  }

  /** Asks once for each entry of `rounds`. Fails only if nobody could be asked. */
  async function pingLocal(source: LocalSource, reason: string, rounds: string[][]): Promise<FeedAnswer> {
    const answers: FeedAnswer[] = []
    for (const words of rounds)
      answers.push(await tool.run(source, 'ping', { flags: ['--reason', reason], words }))
    const begun = answers.flatMap<Fields>(answer => (answer.ok ? answer.data : []))
    if (begun.length < 2) return answers.find(({ ok }) => ok) ?? answers[0]!
    return answered({ ...begun[0], pinged: sum(begun.map(({ pinged }) => numberOf(pinged) ?? 0)) })
  }

  const operations = {
    async members(source) {
      const answer = await readMembers(source)
      if (answer.ok) heartbeat.countMembers(source, () => awake(answer).length)
      return answer
    },

    async setMember(source, { on, ...asked }) {
      const name = safeMemberName(asked.name)
      if (!name || typeof on !== 'boolean') return failed(400, 'Pick a team member.')
      if (source.kind === 'cloud') return remote(source, `/members/${encodeURIComponent(name)}`, put({ on }))
      const root = on && (await resolveRoot(source.projectPath))
      if (root && !(await folderTrust.trustForTeam(root))) return NOT_TRUSTED
      const answer = await tool.run(source, 'member', { words: [on ? 'on' : 'off', name] })
      if (!answer.ok) return answer
      heartbeat.countMembers(source, before =>
        Array.isArray(answer.data.members) ? awake(answer).length : before + (on ? 1 : -1),
      )
      return answer
    },

    /** The answer doesn't wait for cards. */
    async ping(source, asked): Promise<FeedAnswer> {
      const { automatic, member, words, ...ping } = readPing(asked)
      if (!automatic) heartbeat.endQuiet(source)
      else if (!(await mayBegin(source))) return answered({ pinged: 0 })
      const held = await outOfMoney(source, words)
      if (held?.others.length === 0)
        return answered({ pinged: 0, reason: `${capitalizeLabel(held.member)} may spend no more for now` })
      const reason = await reasonFor(tool, source, ping.reason)
      const answer =
        source.kind === 'local'
          ? await pingLocal(source, reason, held ? held.others.map(name => [name]) : [words])
          : await remote(source, '/ping', post({ reason, member: member || undefined }))
      const members = (answer.ok && numberOf(answer.data.pinged)) || 0
      const local = source.kind === 'local'
      logTelemetry('feed_round_started', { local, automatic, streamed: false, ok: answer.ok, members })
      return answer
    },

    async start(source, asked) {
      if (source.kind !== 'local') return failed(400)
      const isAutomatic = asked.auto === true
      if (isAutomatic && !autoStartAllowed) return AUTO_OFF
      const setup = isAutomatic ? await setupFlow.run(source, 'auto_start') : null
      if (setup?.ok) {
        const { joined, team } = setup.data
        return answered({
          started: true,
          created: listOf(joined),
          members: listOf(team),
          goal: null,
          setup: true,
        })
      }
      const root = await resolveRoot(source.projectPath)
      if (!root) return NO_PROJECT
      const goal = isAutomatic ? '' : goalText(asked.goal)
      const takesGoal = goal !== '' && (await tool.abilities(source)).startGoal
      return noticingHired(folderTrust, root, () =>
        tool.run(source, 'start', { flags: [takesGoal && `--goal=${goal}`], words: [root] }),
      )
    },

    async setup(source, { status, skip }) {
      if (source.kind !== 'local') return NOT_READY
      if (status === true) return setupFlow.status(source)
      return typeof skip === 'string' ? setupFlow.skip(source, skip) : setupFlow.run(source, 'asked')
    },
  } satisfies Record<string, Operation>

  return {
    ...operations,
    mayBegin,
    outOfMoney,
    /** For a project that was just added. */
    setupNew: async (projectPath: string): Promise<FeedAnswer> =>
      autoStartAllowed ? setupFlow.run(localSource(projectPath), 'added') : AUTO_OFF,
  }
}

/** True also for a folder that is no project: reading its cards then tells what is really wrong. */
export async function hasTeam(root: string | null): Promise<boolean> {
  if (!root) return true
  return (await onlyMembers(root, await listProjectNuvroDirs(root, 'team'))).length > 0
}

/** Without a member, all who are on are asked. A ping is `automatic` unless the person asked for it. */
export function readPing(asked: Fields) {
  const reason = PING_REASONS.find(known => known === asked.reason) ?? 'scroll'
  const member = safeMemberName(asked.member)
  const automatic = !member && (reason === 'scroll' || reason === 'heartbeat')
  return { reason, member, automatic, words: member ? [member] : [] }
}

/** The two newer reasons become older ones for a source that doesn't know them. */
export async function reasonFor(
  tool: FeedTool,
  source: KeyedSource,
  reason: FeedPingReason,
): Promise<FeedPingReason> {
  if (reason === 'more' && !(await tool.ableTo('morePing', source))) return 'scroll'
  if (reason === 'refresh' && !(await tool.ableTo('refreshPing', source))) return 'event'
  return reason
}

/** The members who are on, by name. */
const awake = (answer: FeedAnswer): string[] =>
  (answer.ok ? (normalizeFeedMembers(answer.data) ?? []) : []).filter(({ on }) => on).map(({ name }) => name)

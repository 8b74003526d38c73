/**
 * The one way in which the application starts a teammate's work, or a mission. Whoever wants it has taken the member in
 * `loops/activeRuns.ts` and prepares the process; whether it may begin is decided here. However it ends, the member is
 * free again. The team's loop and the feed choose their members themselves, so their gates lie with them.
 */
import { type Refusal, refuse } from '../base/answers'
import { codeOf, messageOf } from '../base/errors'
import { countStart } from '../memberRuns/spend/countedStart'
import { type FolderTrust, TEAM_NOT_TRUSTED } from '../security/folderTrust/folderTrust'
import type { Page } from '../security/pages'
import type { MemberRun, MemberRunKind } from './loops/activeRuns'
import { clearMemberStopRequest, stoppedAt } from './loops/stopRequest'
import { spawnMemberWorker, type Worker, type WorkerLaunch } from './loops/worker'
import { asleepText } from './runChat/runText'

export const BEING_REMOVED = 'Teammate is being removed'

interface Rules {
  /**
   * For work of the command-line tool, which can't leave out what came with a folder, and counts no money: both are
   * settled before it starts. The operate script does that itself before each start of an engine, and asks whose credits
   * that would cost.
   */
  trust?: 'mayStartTeam' | 'mayTeamWork'
  /** What the person has just asked for wakes a member who was put to sleep. Other work doesn't begin then. */
  asleep?: 'wakes' | 'sleeps on'
}

const RULES: Record<Work['kind'], Rules> = {
  loop: { trust: 'mayStartTeam', asleep: 'wakes' },
  // Nobody has started heard work by hand.
  job: { trust: 'mayTeamWork', asleep: 'wakes' },
  mission: { trust: 'mayStartTeam' },
  tick: { asleep: 'wakes' },
  handoff: { asleep: 'sleeps on' },
  keepWorking: { asleep: 'sleeps on' },
}

export interface Work extends Pick<MemberRun, 'root' | 'child' | 'end'> {
  kind: MemberRunKind | 'mission'
  /** A mission may belong to nobody on the team. */
  slug?: string
}

export interface StartOptions {
  /** The window that is asked whether the person trusts the folder. */
  page?: Page | null
  /** The work only tells what it would do. */
  isDry?: boolean
  /** The person asked for the work a while ago, and may have put the member to sleep since. */
  hasWaited?: boolean
}

export type NotStarted = Refusal & { code?: string }

export interface StartWorkNeeds {
  /** The member is being moved or removed. */
  isLocked: (root: string, slug: string) => boolean
  folderTrust: Pick<FolderTrust, 'mayStartTeam' | 'mayTeamWork' | 'askBeforeWork'>
}

export type StartWork = ReturnType<typeof createStartWork>

export function createStartWork({ isLocked, folderTrust }: StartWorkNeeds) {
  /** `prepare` may still refuse, and what it throws is thrown here. */
  return async function startWork(
    work: Work,
    { page, isDry, hasWaited }: StartOptions,
    prepare: () => Promise<WorkerLaunch | NotStarted>,
  ): Promise<{ ok: true; child: Worker } | NotStarted> {
    const { kind, root, slug = '' } = work
    const { trust, asleep } = RULES[kind]
    const wakes = asleep === 'wakes' && !hasWaited
    const earlierStop = wakes ? stoppedAt(root, slug) : undefined
    let settle: Awaited<ReturnType<typeof countStart>> | undefined

    function whyAway(): NotStarted | undefined {
      if (isLocked(root, slug)) return refuse(BEING_REMOVED, 'away')
      const stop = asleep && !isDry && stoppedAt(root, slug)
      return stop && stop !== earlierStop ? refuse(asleepText(slug), 'away') : undefined
    }

    try {
      const away = whyAway()
      if (away) return away
      if (!trust && page) await folderTrust.askBeforeWork(root, page)
      if (trust && !isDry) {
        if (!(await folderTrust[trust](root, page ?? undefined))) return refuse(TEAM_NOT_TRUSTED)
        const held = (error: unknown) => refuse(messageOf(error), codeOf(error))
        const paid = slug ? await countStart(root, slug).catch(held) : undefined
        if (paid && 'ok' in paid) return paid
        settle = paid
      }
      const launch = await prepare()
      if ('ok' in launch) return launch

      // A removal or a stop that came meanwhile has found no process to end. From here on nothing waits.
      const awayNow = whyAway()
      if (awayNow) return awayNow
      if (wakes && !isDry) clearMemberStopRequest(root, slug)
      const child = spawnMemberWorker(root, launch)
      work.child = child
      // Without a listener, a missing program would end the application. Its "close" follows.
      child.on('error', () => {})
      child.once('close', () => {
        void settle?.({ hasStarted: child.pid !== undefined })
        // A handoff may take a second run, and lets its member go itself.
        if (kind !== 'handoff') work.end()
      })
      return { ok: true, child }
    } finally {
      if (!work.child) {
        work.end()
        await settle?.({ hasStarted: false })
      }
    }
  }
}

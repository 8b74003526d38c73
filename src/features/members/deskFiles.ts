/** What a window reads of a member's folder for a turn, and the feedback that it leaves there. */
import { existsSync } from 'node:fs'
import type { MainBridge } from '../../../bridge/main'
import { listProjectNuvroLogSummaries } from '../../lib/docs/projectNotes/dailyLog'
import { readProjectNuvroDocContent } from '../../lib/docs/projectNotes/subjectDocs'
import { listProjectMemberFileSummaries } from '../../lib/docs/projectNotes/subjectFolders'
import { memberLoopFilePath } from '../../lib/memberRuns/loopFiles'
import { memberFeedbackInboxPath, writeMemberFeedbackInbox } from '../../lib/members/desk/feedbackInbox'
import type { DeskNeighbours } from '../../lib/members/desk/neighbours'
import { memberLoopSlug, safeNuvroSlug } from '../../lib/members/identity'
import { isArchived } from '../../lib/members/lifecycle/archiveEntries'
import type { RunNuvroMemberCommand } from '../../lib/members/memberCommand'
import { memberFolder } from '../../lib/members/memberFiles'
import { adoptReplyAsGoal } from '../../lib/members/replyGoal'
import { readProjectJson } from '../../lib/projects/projectJson'
import type { Page, PageMessage } from '../../lib/security/pages'

export interface DeskFilesNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
  isPathWritableAsync: (path: string) => Promise<boolean>
  runNuvroMemberCommand: RunNuvroMemberCommand
  neighbours: Pick<DeskNeighbours, 'alwaysOn'>
}

export function deskFilesFeature(needs: DeskFilesNeeds): void {
  const { bridge, isTrustedSender, safeProjectPathAsync, isPathWritableAsync } = needs
  const { alwaysOn } = needs.neighbours

  bridge.handle('readProjectMemberDesk', async ({ projectPath, slug }) => {
    const root = await safeProjectPathAsync(projectPath)
    if (!root || !safeNuvroSlug(slug)) return { content: null, files: [], logs: [], error: 'invalid member' }
    const [{ content }, files, logs] = await Promise.all([
      readProjectNuvroDocContent(root, 'team', slug),
      listProjectMemberFileSummaries(root, slug),
      listProjectNuvroLogSummaries(memberFolder(root, slug)),
    ])
    return { content, files, logs }
  })

  bridge.handle('writeMemberFeedbackInbox', async ({ projectPath, text, ...member }, message) => {
    const refuse = (error: string) => ({ ok: false as const, wrote: false, error })
    if (!isTrustedSender(message)) return refuse('untrusted sender')
    const root = await safeProjectPathAsync(projectPath)
    const slug = memberLoopSlug(member.slug)
    const path = root && memberFeedbackInboxPath(root, slug)
    if (!root || !path) return refuse('invalid member feedback inbox target')
    if (!(await isPathWritableAsync(path))) return refuse('path not allowed')
    // A window may still show an archived member. A new folder would keep them from coming back.
    // Nothing waits for the others, whose notes stay in their order.
    if (!existsSync(memberFolder(root, slug)) && (await isArchived(root, slug).catch(() => false)))
      return refuse('This teammate is already archived')

    const written = await writeMemberFeedbackInbox(path, text)
    if (!written.ok) return written
    // If either of these fails, the feedback is still saved.
    const goal = await offerAsGoal(root, slug, text).catch(() => undefined)
    const pickUp = written.wrote && (await letMemberPickUp(root, slug, message.sender).catch(() => undefined))
    return { ...written, ...goal, ...pickUp }
  })

  async function offerAsGoal(root: string, slug: string, text: string) {
    const latest = await readProjectJson(root, memberLoopFilePath(root, slug, 'latest'))
    const runMemberCommand = (args: string[]) => needs.runNuvroMemberCommand(root, args)
    const goal = await adoptReplyAsGoal({ slug, text, latest, runMemberCommand })
    return goal.adopted ? { goalSet: goal.title } : undefined
  }

  /** A member who keeps working reads it at once. One that is busy or held does in its next run. */
  async function letMemberPickUp(root: string, slug: string, sender: Page) {
    if (!(await alwaysOn.projectMemberAlwaysOnStatus(root, slug))?.on) return undefined
    const check = await alwaysOn.runMemberAlwaysOnTick(root, slug, sender).catch(() => undefined)
    const resumed = check?.ok === true && !check.code
    return { queued: !resumed, resumed }
  }
}

/** `feedback.md`: what the person asks of a member, as a checklist with the newest on top. Others check the items off. */
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { ifMissing, messageOf } from '../../base/errors'
import { readFile } from '../../projects/ownFiles'
import { deskFilePath, FEEDBACK_FILENAME, writeDeskFile } from './deskFiles'
import { compactMemberFeedbackItem } from './feedbackItem'

export type FeedbackWrite =
  { ok: true; wrote: boolean; path: string; line: string } | { ok: false; wrote: false; error: string }

export const memberFeedbackInboxPath = (root: string, slug: unknown): string =>
  deskFilePath(root, slug, FEEDBACK_FILENAME)

export function createFeedbackInbox() {
  const inTurn = createKeyedQueue()

  /** An item that is still open isn't added again. */
  return function writeMemberFeedbackInbox(path: string, text: unknown): Promise<FeedbackWrite> {
    const item = compactMemberFeedbackItem(text)
    const line = item && `- [ ] ${item}`
    return inTurn(path, async (): Promise<FeedbackWrite> => {
      const content = (await readFile(path, 'utf8').catch(ifMissing)) ?? ''
      const wrote = line !== '' && !content.split('\n').some(known => known.trim() === line)
      if (wrote) await writeDeskFile(path, `${line}\n${content}`)
      return { ok: true, wrote, path, line }
    }).catch(error => ({
      ok: false,
      wrote: false,
      error: messageOf(error, 'member feedback inbox write failed'),
    }))
  }
}

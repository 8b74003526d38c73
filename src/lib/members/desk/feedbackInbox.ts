/** `feedback.md`: what the person asks of a member, as a checklist with the newest on top. Others check the items off. */
import { messageOf } from '../../base/errors'
import { changeDeskFile, deskFilePath, FEEDBACK_FILENAME } from './deskFiles'
import { compactMemberFeedbackItem } from './feedbackItem'

export type FeedbackWrite =
  { ok: true; wrote: boolean; path: string; line: string } | { ok: false; wrote: false; error: string }

export const memberFeedbackInboxPath = (root: string, slug: unknown): string =>
  deskFilePath(root, slug, FEEDBACK_FILENAME)

/** An item that is still open isn't added again. */
export async function writeMemberFeedbackInbox(path: string, text: unknown): Promise<FeedbackWrite> {
  const item = compactMemberFeedbackItem(text)
  const line = item && `- [ ] ${item}`
  let wrote = false
  try {
    await changeDeskFile(path, (content = '') => {
      wrote = line !== '' && !content.split('\n').some(known => known.trim() === line)
      return wrote ? `${line}\n${content}` : undefined
    })
    return { ok: true, wrote, path, line }
  } catch (error) {
    return { ok: false, wrote: false, error: messageOf(error, 'member feedback inbox write failed') }
  }
}

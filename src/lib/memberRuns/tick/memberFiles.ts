/** What a tick reads of its member and its tasks. A file that can't be read counts as empty. */
import { join } from 'node:path'
import { listOf, recordOf } from '../../base/json/fields'
import { changeDeskFile } from '../../members/desk/deskFiles'
import { memberFolder } from '../../members/memberFiles'
import { readJsonFileAsync, readTextOrEmpty } from '../../projects/ownFiles'
import { taskProjectionPath } from '../../tasks/projection/taskProjection'

export const memberFilePath = (root: string, member: string, name: string): string =>
  join(memberFolder(root, member), name)

export const readMemberFile = (root: string, member: string, name: string): Promise<string> =>
  readTextOrEmpty(memberFilePath(root, member, name))

/** The first open line of the member's inbox, which outranks its mission. */
export const readInboxTask = async (root: string, member: string): Promise<string> =>
  firstOpenItem(await readMemberFile(root, member, 'feedback.md'))

/** Only while `task` is on top: else the engine may have meant what the person has put there since. */
export const checkOffInboxTask = (root: string, member: string, task: string): Promise<void> =>
  changeDeskFile(memberFilePath(root, member, 'feedback.md'), (text = '') =>
    firstOpenItem(text) === task
      ? text.replace(OPEN_ITEM, (line, lead: string, item: string) =>
          item.trim() === task ? `${lead}[x]${item}` : line,
        )
      : undefined,
  )

const OPEN_ITEM = /^([ \t]*- )\[ \]( +\S.*)$/gm

function firstOpenItem(inbox: string): string {
  const texts = [...inbox.matchAll(OPEN_ITEM)].map(([, , text = '']) => text.trim())
  return texts.find(text => !/nothing queued|no items queued/i.test(text)) ?? ''
}

export const readTasks = async (root: string): Promise<unknown[]> =>
  listOf(recordOf(await readJsonFileAsync(taskProjectionPath(root))).tasks)

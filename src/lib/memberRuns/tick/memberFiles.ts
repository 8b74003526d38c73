/** What a tick reads of its member and its tasks. A file that can't be read counts as empty. */
import { join } from 'node:path'
import { listOf, recordOf } from '../../base/json/fields'
import { memberFolder } from '../../members/memberFiles'
import { readJsonFileAsync, readTextOrEmpty } from '../../projects/ownFiles'
import { taskProjectionPath } from '../../tasks/projection/taskProjection'

export const memberFilePath = (root: string, member: string, name: string): string =>
  join(memberFolder(root, member), name)

export const readMemberFile = (root: string, member: string, name: string): Promise<string> =>
  readTextOrEmpty(memberFilePath(root, member, name))

/** The first open line of the member's inbox, which outranks its mission. */
export async function readInboxTask(root: string, member: string): Promise<string> {
  const open = (await readMemberFile(root, member, 'feedback.md')).matchAll(/^[ \t]*- \[ \] +(\S.*)$/gm)
  const texts = [...open].map(([, text = '']) => text.trim())
  return texts.find(text => !/nothing queued|no items queued/i.test(text)) ?? ''
}

export const readTasks = async (root: string): Promise<unknown[]> =>
  listOf(recordOf(await readJsonFileAsync(taskProjectionPath(root))).tasks)

/** The files in a member's folder that join its desk to the world outside the application. */
import { dirname, join, resolve } from 'node:path'
import { changeText, mkdir, writeFileAtomic } from '../../projects/ownFiles'
import { memberLoopSlug } from '../identity'
import { memberFolder } from '../memberFiles'

export const CHAT_FILENAME = 'chat.md'
export const CHAT_INBOX_FILENAME = 'chat-inbox.jsonl'
export const FEEDBACK_FILENAME = 'feedback.md'

/** Empty without a root, and for a slug that is no safe name. */
export function deskFilePath(root: string, slug: unknown, name: string): string {
  const folder = memberLoopSlug(slug)
  return root.trim() && folder && join(memberFolder(resolve(root), folder), name)
}

export async function writeDeskFile(path: string, text: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await replaceDeskFile(path, text)
}

/** For the person's eyes only. Others write in the project too, so a link at the path isn't followed. */
const PRIVATE = { mode: 0o600, replaceLink: true }

export const replaceDeskFile = (path: string, text: string): Promise<void> =>
  writeFileAtomic(path, text, PRIVATE)

/** For a file in which the member and others write too. Undefined leaves it as it is. */
export const changeDeskFile = (path: string, change: (text: string | undefined) => string | undefined) =>
  changeText(path, change, PRIVATE)

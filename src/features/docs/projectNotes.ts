/** What chats read of a project's own documents, and the entry that a turn leaves in a member's or a feature's log. */
import { join } from 'node:path'
import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import type { QueueFileOperation } from '../../lib/base/files/fileQueue'
import { textOf } from '../../lib/base/json/fields'
import { isRecord, jsonOf } from '../../lib/base/json/json'
import { dailyLogFile, listProjectNuvroLogSummaries, logEntryOf } from '../../lib/docs/projectNotes/dailyLog'
import {
  nuvroSubjectRoot,
  readProjectNuvroDocContent,
  readWorkingFolderBrief,
} from '../../lib/docs/projectNotes/subjectDocs'
import { isArchived } from '../../lib/members/lifecycle/archiveEntries'
import { appendFile, inFileQueue, readTextOrEmpty } from '../../lib/projects/ownFiles'

export interface ProjectNotesNeeds {
  bridge: MainBridge
  safeProjectPathAsync: (path: string) => Promise<string | null>
  isPathReadableAsync: (path: unknown) => Promise<boolean>
  queueFileOperation: QueueFileOperation
  now?: () => Date
}

export function projectNotesFeature(needs: ProjectNotesNeeds): void {
  const {
    bridge,
    safeProjectPathAsync,
    isPathReadableAsync,
    queueFileOperation,
    now = () => new Date(),
  } = needs

  async function folderOf({ projectPath, type, slug }: { projectPath: string; type: string; slug: string }) {
    const root = await safeProjectPathAsync(projectPath)
    // A window may still show the chat with an archived member. A new folder would keep the member from coming back.
    if (root && type === 'team' && (await isArchived(root, slug).catch(() => false))) return null
    return root && nuvroSubjectRoot(root, type, slug)
  }

  // Outside a project there are no such documents.
  bridge.handle('readNuvroDoc', () => ({ content: null }))

  bridge.handle('readProjectNuvroDoc', async ({ projectPath, type, slug }) => {
    const root = await safeProjectPathAsync(projectPath)
    return root ? readProjectNuvroDocContent(root, type, slug) : { content: null }
  })

  bridge.handle('listProjectNuvroLogs', async subject => {
    const folder = await folderOf(subject)
    return folder ? listProjectNuvroLogSummaries(folder) : []
  })

  bridge.handle('appendProjectNuvroLog', async turn => {
    const folder = await folderOf(turn)
    if (!folder) return refuse('invalid subject')
    const time = now()
    const path = dailyLogFile(folder, time)
    return answerOrRefuse(async () => {
      await inFileQueue(queueFileOperation, path, () => appendFile(path, logEntryOf(turn, time)))
      return { ok: true, path }
    })
  })

  bridge.handle('readCwdNuvro', async ({ cwd }) =>
    (await isPathReadableAsync(cwd)) ? readWorkingFolderBrief(cwd, now()) : { content: null },
  )

  bridge.handle('readProjectNuvroConfig', async ({ cwd }) => {
    const root = await safeProjectPathAsync(cwd)
    const config = root && jsonOf(await readTextOrEmpty(join(root, 'nuvro/.config')))
    return isRecord(config)
      ? { agent_id: textOf(config.agent_id), agent_name: textOf(config.agent_name) }
      : {}
  })
}

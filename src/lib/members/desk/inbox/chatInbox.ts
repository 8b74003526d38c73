/** Lines that a terminal drops into a member's chat inbox become rows of its desk. */
import type { Project } from '../../../../types'
import { singleFlight } from '../../../base/async/singleFlight'
import { resolveProjectDirectoryAsync } from '../../../projects/projectPaths'
import type { LogTelemetry } from '../../../telemetry/logTelemetry'
import { INBOX_ROW } from '../../../threads/memberRooms'
import { listLocalMemberSlugsForProject } from '../../roster/localTeam'
import { type DeskThread, deskRowId } from '../deskThread'
import { timedMemberMainFsStep } from '../timedStep'
import { type InboxMessage, readMemberChatInbox } from './readInbox'

const POLL_MS = 20_000

export interface ChatInboxNeeds {
  readProjectsAsync: () => Promise<Project[]>
  desk: Pick<DeskThread, 'appendMemberDeskMessageToThread'>
  logTelemetry: LogTelemetry
  now?: () => number
}

export function createChatInbox({ readProjectsAsync, desk, logTelemetry, now = Date.now }: ChatInboxNeeds) {
  function appendMemberChatInboxEntryToThread(
    root: string,
    slug: string,
    entry: InboxMessage,
  ): Promise<boolean> {
    const { fileIdentity, startOffset, endOffset, at = '', from = '', text } = entry
    return desk.appendMemberDeskMessageToThread(root, slug, {
      messageId: deskRowId(
        INBOX_ROW,
        slug,
        JSON.stringify([fileIdentity, startOffset, endOffset, at, from, text]),
      ),
      buildMessage: () => ({
        origin: 'terminal',
        statusLabel: 'from terminal',
        text,
        createdAt: Date.parse(at) || now(),
        meta: { kind: 'member_chat_inbox' },
      }),
      backend: 'member-chat-inbox',
    })
  }

  /** Answers how many rows were written. Lines count as read only once their rows are on the disk. */
  async function ingestMemberChatInbox(root: string, slug: string): Promise<number> {
    const batch = await timedMemberMainFsStep(logTelemetry, 'chat_inbox_read', () =>
      readMemberChatInbox(root, slug),
    )
    let written = 0
    for (const entry of batch?.messages ?? []) {
      const append = () => appendMemberChatInboxEntryToThread(root, slug, entry)
      if (await timedMemberMainFsStep(logTelemetry, 'chat_inbox_append', append)) written++
    }
    await batch?.consume()
    return written
  }

  /** What fails is tried again at the next look, and keeps no other member waiting. */
  const ingestAllChatInboxes = singleFlight(async () => {
    for (const { path } of await readProjectsAsync().catch(() => [])) {
      const root = await resolveProjectDirectoryAsync(path)
      if (!root) continue
      for (const slug of await listLocalMemberSlugsForProject(root))
        await ingestMemberChatInbox(root, slug).catch(() => {})
    }
  })

  /** Looks now and from then on; the returned function ends that. */
  function watchChatInboxes(): () => void {
    void ingestAllChatInboxes()
    const timer = setInterval(ingestAllChatInboxes, POLL_MS).unref()
    return () => clearInterval(timer)
  }

  return { ingestAllChatInboxes, watchChatInboxes }
}

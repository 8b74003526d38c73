/** A project with the member `scout`, a window, and all that writes into the member's desk: on real files. */

import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { vi } from 'vitest'
import { memberDesksFeature } from '../../src/features/members/memberDesks'
import { keptDeskChatsFeature } from '../../src/features/threads/keptDeskChats'
import { savedChatsFeature } from '../../src/features/threads/savedChats'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { createProcessCapture } from '../../src/lib/base/process/runProcessCapture'
import { createWindowChatOwnership } from '../../src/lib/chat/ownership/windowChatOwnership'
import { createMemberBrains } from '../../src/lib/members/brain/memberBrains'
import type { WriteBrief } from '../../src/lib/members/desk/compaction/brief'
import type { DeskNeighbours } from '../../src/lib/members/desk/neighbours'
import { createLoopsState } from '../../src/lib/members/loops/loopsState'
import { createMemberCommand } from '../../src/lib/members/memberCommand'
import { createNuvroCli } from '../../src/lib/productCli/nuvroCli'
import { createThreadStore } from '../../src/lib/threads/threadStore'
import type { ChatEventEnvelope, Message, Project, Thread } from '../../src/types'
import { fakeNuvro } from '../fakes/nuvro/fakeNuvro'
import { fakeBridge } from './fakeIpc'
import { noAlwaysOn, noThreadNeighbours } from './neighbours'
import { temporaryFolder } from './temporaryFolder'
import { trustedFolder } from './trustedFolder'

export const DESK = 'desk_p1_team_scout'

export const said = (id: string, more: Partial<Message> = {}): Message => ({
  id,
  role: 'user',
  text: id,
  createdAt: 1,
  ...more,
})

export const saidOften = (count: number, from = 1): Message[] =>
  Array.from({ length: count }, (_, index) => said(`m${from + index}`))

export const room = (messages: Message[], more: Partial<Thread> = {}): Thread => ({
  id: DESK,
  projectId: 'p1',
  title: 'Scout',
  createdAt: 1,
  updatedAt: 1,
  nuvroContext: { teamMember: 'scout', deskKey: DESK },
  messages,
  ...more,
})

export function desksAtWork() {
  const [dataFolder, root] = [temporaryFolder(), temporaryFolder()]
  mkdirSync(join(root, 'nuvro/team/scout'), { recursive: true })
  const project: Project = { id: 'p1', kind: 'local', name: 'garden', path: root, addedAt: 1 }
  const { bridge, tarquen } = fakeBridge()
  const { queueFileOperation } = createFileQueue()
  const threads = createThreadStore({ dataFolder, queueFileOperation })
  const shared = { bridge, isTrustedSender: () => true, threads, ownership: createWindowChatOwnership() }
  /** Tests may replace parts of them. */
  const neighbours: DeskNeighbours = {
    loops: { ...createLoopsState({ queueFileOperation }), watchMemberTickIfNeeded: () => {} },
    alwaysOn: { ...noAlwaysOn },
  }
  const writeBrief = vi.fn<WriteBrief>(async () => 'B')
  const events: ChatEventEnvelope[] = []
  const broadcastChatEvent = (event: ChatEventEnvelope) => events.push(event) > 0

  const safeProjectPathAsync = async (path: unknown) => (path === root ? root : null)
  const nuvroCli = createNuvroCli({
    home: dataFolder,
    env: { PATH: process.env.PATH, ...fakeNuvro().env },
    settings: { nuvroCliCheckout: '' },
    appFolder: dataFolder,
    findNodeBinaryAsync: async () => process.execPath,
    folderTrust: trustedFolder,
  })
  const runProcessCapture = createProcessCapture({ ...nuvroCli, defaultSpawnCwdAsync: async () => root })

  const desks = memberDesksFeature({
    ...shared,
    safeProjectPathAsync,
    runNuvroMemberCommand: createMemberCommand({ nuvroCli, runProcessCapture, safeProjectPathAsync }),
    isPathWritableAsync: async () => true,
    readProjectsAsync: async () => [project],
    brains: createMemberBrains({
      dataFolder,
      queueFileOperation,
      resolveDesktopCodexModel: async id => `${id}-healed`,
      usualEngine: async () => 'codex',
    }),
    writeBrief,
    broadcastChatEvent,
    logTelemetry: () => {},
    neighbours,
  })
  const members = { ...noThreadNeighbours.members, ...desks }
  savedChatsFeature({ ...shared, broadcastChatEvent, neighbours: { ...noThreadNeighbours, members } })
  keptDeskChatsFeature({ ...shared, neighbours: { members } })

  return {
    ...desks,
    tarquen,
    root,
    dataFolder,
    threads,
    neighbours,
    writeBrief,
    events,
    /** A file in the member's folder. */
    own: (name: string) => join(root, 'nuvro/team/scout', name),
    chatFile: (id = DESK) => join(dataFolder, 'threads/p1', `${id}.json`),
    read: async (id = DESK) => (await threads.readThreadAsync('p1', id))!,
    texts: async (id = DESK) => (await threads.readThreadAsync('p1', id))?.messages.map(({ text }) => text),
  }
}

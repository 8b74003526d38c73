/** The home folders of two people: one has just begun, the other has worked here every day for three years. */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isoFileStamp } from '../../src/lib/base/text/timeTexts'
import { RUNS_FOLDER } from '../../src/lib/projects/runsFolder'
import { taskProjectionPath } from '../../src/lib/tasks/projection/taskProjection'
import type { Message, Thread } from '../../src/types'
import { writeMember } from './members/largeTeam'

export const YOUNG = { chats: 20, longChat: 20, teammates: 3, receipts: 30, tasks: 20 }
export const OLD = { chats: 12_000, longChat: 5000, teammates: 100, receipts: 30_000, tasks: 2000 }

/** The id of the chat that was used last. */
export const LONG_CHAT = 'long'
/** A word that occurs only in one of the oldest chats. */
export const RARE_WORD = 'quince'

const RECEIPT_KINDS = ['team-hub-loop-cadence', 'team-hub-loop-runner', 'member-operate']

export function writeHome(home: string, use: typeof OLD): void {
  const path = join(home, 'garden')
  const now = Date.now()
  const write = (file: string, content: unknown) => writeFileSync(file, JSON.stringify(content))
  const chats = join(home, '.tarquen/threads/garden')
  for (const folder of [chats, join(path, RUNS_FOLDER), dirname(taskProjectionPath(path))])
    mkdirSync(folder, { recursive: true })

  write(join(home, '.tarquen/projects.json'), [
    { id: 'garden', kind: 'local', name: 'Garden', path, addedAt: 1 },
  ])
  for (let chat = 0; chat < use.chats; chat++)
    write(join(chats, `t${chat}.json`), threadOf(`t${chat}`, 12, now - (chat + 1) * 60_000))
  write(join(chats, 'rare.json'), threadOf('rare', 1, 1, RARE_WORD))
  write(join(chats, `${LONG_CHAT}.json`), threadOf(LONG_CHAT, use.longChat, now))

  for (let member = 0; member < use.teammates; member++) writeMember(path, `member-${member}`)
  for (let receipt = 0; receipt < use.receipts; receipt++) {
    const kind = RECEIPT_KINDS[receipt % RECEIPT_KINDS.length]!
    const at = new Date(now - (receipt + 1) * 300_000)
    const fields = { kind, ok: true, finishedAt: at.toISOString(), executedCount: 1, runnableCount: 1 }
    write(join(path, RUNS_FOLDER, `${kind}-${isoFileStamp(at)}.json`), fields)
  }
  const tasks = Array.from({ length: use.tasks }, (_, task) => ({
    id: `task-${task}`,
    title: `Weed row ${task}`,
    status: task % 10 ? 'done' : 'open',
    updated_at: now - task * 60_000,
    events: Array.from({ length: 5 }, () => ({
      event_type: 'note',
      payload: { content: 'Two more to go.' },
    })),
  }))
  write(taskProjectionPath(path), { schema: 'nuvro.task_projection.v1', tasks })
}

const TEXT = 'What it says here is as long as people and engines write. '.repeat(28)

function threadOf(id: string, count: number, updatedAt: number, word = ''): Thread {
  const messages = Array.from(
    { length: count },
    (_, index): Message => ({
      id: `${id}_${index}`,
      role: index % 2 ? 'assistant' : 'user',
      text: TEXT + word,
      createdAt: updatedAt,
    }),
  )
  return {
    id,
    projectId: 'garden',
    title: `Chat ${id}`,
    createdAt: 1,
    updatedAt,
    backend: 'claude',
    messages,
  }
}

import { mkdir, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ChatDraft, UnsentWords } from '../../../types'
import { ifMissing } from '../../base/errors'
import { readText } from '../../base/files/readText'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { recordOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { type FieldTypes, soundFields } from '../../base/json/soundFields'
import { sha256 } from '../../base/sha256'

export interface DraftFiles {
  readAll(): Promise<ChatDraft[]>
  write(draft: ChatDraft): Promise<void>
  remove(key: string): Promise<void>
}

const ATTACHMENT: FieldTypes = { name: 'string', path: 'string' }

const DRAFT: FieldTypes = {
  key: 'string',
  unsent: { text: 'string', attachments: [ATTACHMENT], teamMember: 'string', writtenAt: 'number' },
  queued: [{ id: 'string', text: 'string', attachments: [ATTACHMENT], options: {} }],
  turn: { projectId: 'string', threadId: 'string', messages: [{ id: 'text', text: 'text' }] },
}

/** One file for each chat. A key may hold what no file name can, so the name is its digest. */
export function createDraftFiles(folder: string): DraftFiles {
  const fileOf = (key: string) => join(folder, `${sha256(key)}.json`)
  return {
    async readAll() {
      const names = (await readdir(folder).catch(ifMissing)) ?? []
      const texts = names
        .filter(name => name.endsWith('.json'))
        .map(name => readText(join(folder, name)).catch(() => ''))
      return (await Promise.all(texts)).flatMap(text => draftOf(jsonOf(text)) ?? [])
    },

    async write(draft) {
      await mkdir(folder, { recursive: true, mode: 0o700 })
      await writeFileAtomic(fileOf(draft.key), JSON.stringify(draft), { mode: 0o600 })
    },

    remove: key => rm(fileOf(key), { force: true }),
  }
}

/** Nothing for what is no draft. Parts of which only the frame is left are left out. */
export function draftOf(record: unknown): ChatDraft | undefined {
  const { key, unsent, queued, turn } = soundFields(recordOf(record), DRAFT) as Partial<ChatDraft>
  if (!key) return undefined
  return {
    key,
    ...(unsent && { unsent: withWords(unsent) }),
    ...(queued && {
      queued: queued.flatMap(message =>
        message.id ? { ...withWords(message), options: message.options ?? {} } : [],
      ),
    }),
    ...(turn?.projectId && turn.threadId && turn.messages && { turn }),
  }
}

const withWords = <Written extends Partial<UnsentWords>>(written: Written) => ({
  ...written,
  text: written.text ?? '',
  attachments: written.attachments ?? [],
})

/**
 * A project's record of who keeps working and what each may spend. This is its only writer; the background runner, the
 * operate script and the spend ledger read it.
 */
import { resolve } from 'node:path'
import { ifMissing } from '../../base/errors'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { projectMemberLoopsStatePath } from '../../memberRuns/loopFiles'
import { readLoopsFile } from '../../memberRuns/readLoopsFile'
import { copyFile, inFileQueue, readText, writeFileAtomic } from '../../projects/ownFiles'

const SCHEMA = 'nuvro.member_loops.v1'

export interface MemberLoopsState {
  schema: typeof SCHEMA
  updatedAt: string | null
  /** By slug, as stored: `normalizeMemberAlwaysOnState` puts a row's fields in place. */
  members: Record<string, Fields | undefined>
}

/** Gets a copy that it may change, and answers the new state. Without an answer the state stays as it was read. */
export type LoopsStateChange = (
  state: MemberLoopsState,
) => MemberLoopsState | undefined | Promise<MemberLoopsState | undefined>

export interface LoopsStateNeeds {
  queueFileOperation: QueueFileOperation
  now?: () => number
}

export type LoopsState = ReturnType<typeof createLoopsState>

/** A file that is missing or can't be understood has no members. */
export async function readProjectMemberLoopsState(root: string): Promise<MemberLoopsState> {
  const file = await readLoopsFile(root)
  return stateIn(file.ok ? file.json : null)
}

export function createLoopsState({ queueFileOperation, now = Date.now }: LoopsStateNeeds) {
  /** Answers the state that was written. Changes of one project run in turn; one that fails leaves the file as it is. */
  function updateProjectMemberLoopsState(root: string, change: LoopsStateChange): Promise<MemberLoopsState> {
    const file = projectMemberLoopsStatePath(resolve(root))
    return inFileQueue(queueFileOperation, file, async () => {
      const text = (await readText(file).catch(ifMissing)) ?? '{}'
      const stored = jsonOf(text)
      const read = stateIn(stored)
      const { members } = (await change({ ...read, members: { ...read.members } })) ?? read
      // A person may still read the switches and limits in a damaged file.
      if (!isRecord(stored) || !isRecord(stored.members ?? {}))
        await copyFile(file, `${file}.unreadable-${now()}`)
      const written: MemberLoopsState = { schema: SCHEMA, updatedAt: new Date(now()).toISOString(), members }
      await writeFileAtomic(file, `${JSON.stringify(written, null, 2)}\n`)
      return written
    })
  }

  /** Replaces one member's row. `change` gets it as stored, or an empty one. */
  const updateMemberRow = (root: string, slug: string, change: (row: Fields) => object) =>
    updateProjectMemberLoopsState(root, state => {
      state.members[slug] = { ...change(recordOf(state.members[slug])) }
      return state
    })

  return { readProjectMemberLoopsState, updateProjectMemberLoopsState, updateMemberRow }
}

function stateIn(json: unknown): MemberLoopsState {
  const { updatedAt, members } = recordOf(json)
  return {
    schema: SCHEMA,
    updatedAt: textOf(updatedAt) || null,
    members: recordOf(members) as MemberLoopsState['members'],
  }
}

/** Whom a batch may run, and in a plain batch, whose turn it is. */
import { join } from 'node:path'
import { listOf, recordOf } from '../../base/json/fields'
import { onlyMembers, teamFolder } from '../../members/memberFiles'
import { readdir, readJsonFileAsync } from '../../projects/ownFiles'
import type { BatchOptions } from './options'
import { readSelectionState, withSelectionLock, writeSelectionState } from './selectionState'

export interface Candidates {
  members: string[]
  source: 'flag' | 'roster_file' | 'discovered'
}

export async function findCandidates({ root, members }: BatchOptions): Promise<Candidates> {
  if (members.length > 0) return { members, source: 'flag' }
  const roster = await readActiveRoster(root)
  if (roster.length > 0) return { members: roster, source: 'roster_file' }
  return { members: await discoverLocalMembers(root), source: 'discovered' }
}

export async function selectMembers(options: BatchOptions, { members, source }: Candidates) {
  if (options.seekWork) return members
  return source === 'roster_file' ? rotateRoster(options, members) : members.slice(0, options.limit)
}

/** Only a batch that really runs moves on, so a dry run shows who is next. */
async function rotateRoster({ root, limit, execute, confirmed }: BatchOptions, roster: string[]) {
  if (roster.length <= limit) return roster
  const { cursor } = await readSelectionState(root)
  const picks = Array.from({ length: limit }, (_, step) => roster[(cursor + step) % roster.length]!)
  const rotation = {
    cursor: (cursor + limit) % roster.length,
    roster_size: roster.length,
    last_picked: picks,
  }
  // At worst the same members run once more.
  if (execute && confirmed)
    await withSelectionLock(root, state => writeSelectionState(root, { ...state, ...rotation })).catch(
      () => {},
    )
  return picks
}

async function readActiveRoster(root: string): Promise<string[]> {
  const { active } = recordOf(await readJsonFileAsync(join(teamFolder(root), 'ROSTER.json')))
  const names = listOf(active).map(entry => String(entry).trim())
  return onlyMembers(root, names.filter(Boolean))
}

async function discoverLocalMembers(root: string): Promise<string[]> {
  const names = await readdir(teamFolder(root)).catch(() => [])
  const own = names.filter(name => !name.startsWith('_') && name !== 'template')
  return onlyMembers(root, own.sort(new Intl.Collator().compare))
}

/**
 * The files of a turn as they were before it, and the way back to them. The desktop and `qv` write one format, and
 * either undoes the other's.
 */
import { createHash, randomBytes } from 'node:crypto'
import { mkdir, readdir, readFile, rm, unlink } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { Outcome } from '../../../types'
import { refuse } from '../../base/answers'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { DAY_MS } from '../../base/durations'
import { ifMissing } from '../../base/errors'
import { readJsonFields } from '../../base/files/fileProbes'
import { writesOutside } from '../../base/files/outside'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { removeOld } from '../../base/files/removeOld'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { listOf, textOf } from '../../base/json/fields'
import { canonicalDir, sanitizeKey } from './stateFolder'

const OWNER_ONLY = { mode: 0o600 }
/** Nobody undoes a turn after that time. */
const KEPT_MS = 90 * DAY_MS

interface SavedFile {
  relPath: string
  existed: boolean
  snapshotName: string | null
}

/** A turn's checkpoint while the turn runs. Nothing is on the disk until it changes a file. */
export interface TurnCheckpoint {
  sessionId: string
  checkpointId: string
  dir: string
  manifestPath: string
  files: Map<string, SavedFile>
  createdAt: string
}

export interface Checkpoint {
  checkpointId: string
  workspaceRoot: string
  createdAt: string
  files: SavedFile[]
  dir: string
}

type Restored = { file: string; action: 'restored' | 'removed' }

export type Checkpoints = ReturnType<typeof createCheckpoints>

export function createCheckpoints(stateRoot: string, now = Date.now) {
  /** By session: tools of one turn run side by side, and Undo can be pressed twice. */
  const inTurn = createKeyedQueue()
  const folderOf = (sessionId: string) => join(stateRoot, 'checkpoints', sanitizeKey(sessionId))

  /** Newest first. */
  async function listCliCheckpoints(sessionId: string): Promise<Checkpoint[]> {
    const folder = folderOf(sessionId)
    const names = (await readdir(folder).catch(ifMissing)) ?? []
    const checkpoints = await Promise.all(names.map(name => readCheckpoint(join(folder, name))))
    return checkpoints
      .filter(({ files }) => files.length > 0)
      .sort((a, b) => b.createdAt.localeCompare(a.createdAt))
  }

  async function restore(
    sessionId: string,
    id: string,
  ): Promise<Outcome<{ checkpointId: string; restored: Restored[] }>> {
    const checkpoints = await listCliCheckpoints(sessionId)
    if (checkpoints.length === 0) return refuse('No checkpoint available to undo.')
    const target = checkpoints.find(({ checkpointId }) => checkpointId.startsWith(id))
    if (!target) return refuse(`Checkpoint not found: ${id}`)

    const { restored, lost, strayed } = await putBack(target)
    if (strayed.length > 0)
      return refuse(`Could not restore ${strayed.join(', ')}: a link leads out of the project there.`)
    if (lost.length > 0) return refuse(`Could not restore ${lost.join(', ')}: the saved copy is missing.`)
    // The files are back either way.
    await rm(target.dir, { recursive: true, force: true }).catch(() => {})
    return { ok: true, checkpointId: target.checkpointId, restored }
  }

  return {
    listCliCheckpoints,

    createTurnCheckpoint({
      sessionId = 'desktop',
      turnId,
    }: {
      sessionId?: string
      turnId?: string
    }): TurnCheckpoint {
      const checkpointId = sanitizeKey(turnId || `cp-${now().toString(36)}-${randomBytes(3).toString('hex')}`)
      const dir = join(folderOf(sessionId), checkpointId)
      return {
        sessionId: sanitizeKey(sessionId),
        checkpointId,
        dir,
        manifestPath: join(dir, 'manifest.json'),
        files: new Map(),
        createdAt: new Date(now()).toISOString(),
      }
    },

    /** The chat whose turns they were is being deleted. */
    removeCheckpoints: (sessionId: string) =>
      inTurn(sanitizeKey(sessionId), () => rm(folderOf(sessionId), { recursive: true, force: true })),

    /** To be awaited before a file is changed. Only its first state in a turn is kept. */
    async recordCheckpointSnapshot(turn: TurnCheckpoint | null, root: string, file: string, relPath: string) {
      if (turn) await inTurn(turn.sessionId, () => snapshot(turn, root, file, relPath))
    },

    /** The newest whose id begins so. It is used up, unless a file could not be brought back. */
    restoreCliCheckpoint: (sessionId: string, { checkpointId = '' } = {}) =>
      inTurn(sanitizeKey(sessionId), () => restore(sessionId, checkpointId)),
  }
}

async function snapshot(turn: TurnCheckpoint, root: string, file: string, relPath: string): Promise<void> {
  const { sessionId, checkpointId, createdAt, dir, files } = turn
  if (files.has(relPath)) return
  if (files.size === 0) await removeOld(dirname(dir), { olderThanMs: KEPT_MS })
  await mkdir(dir, { recursive: true, mode: 0o700 })
  const bytes = await readFile(file).catch(ifMissing)
  const name = `${files.size}-${createHash('sha1').update(relPath).digest('hex').slice(0, 12)}.bak`
  if (bytes) await writeFileAtomic(join(dir, name), bytes, OWNER_ONLY)

  const saved = { relPath, existed: Boolean(bytes), snapshotName: bytes ? name : null }
  const manifest = {
    schema: 'nuvro.checkpoint.v1',
    sessionId,
    checkpointId,
    workspaceRoot: await canonicalDir(root),
    createdAt,
    files: [...files.values(), saved],
  }
  await writeFileAtomic(turn.manifestPath, `${JSON.stringify(manifest, null, 2)}\n`, OWNER_ONLY)
  files.set(relPath, saved)
}

/** One that can't be read, or doesn't say where its files belong, has no files. */
async function readCheckpoint(dir: string): Promise<Checkpoint> {
  const manifest = await readJsonFields(join(dir, 'manifest.json'))
  const workspaceRoot = textOf(manifest.workspaceRoot)
  return {
    ...manifest,
    checkpointId: textOf(manifest.checkpointId) || basename(dir),
    workspaceRoot,
    createdAt: textOf(manifest.createdAt),
    files: listOf<SavedFile>(manifest.files).filter(file => workspaceRoot && textOf(file?.relPath)),
    dir,
  }
}

async function putBack({ workspaceRoot, files, dir }: Checkpoint) {
  const root = await canonicalDir(workspaceRoot)
  const restored: Restored[] = []
  const lost: string[] = []
  const strayed: string[] = []
  for (const { relPath: file, existed, snapshotName } of files) {
    const path = resolve(root, file)
    if (!pathIsUnder(path, root)) continue
    // Removing a link leaves what it leads to.
    if (await writesOutside(existed ? path : dirname(path), root)) {
      strayed.push(file)
      continue
    }
    if (!existed) {
      if (await unlink(path).then(() => true, ifMissing)) restored.push({ file, action: 'removed' })
      continue
    }
    const bytes = snapshotName && (await readFile(join(dir, basename(snapshotName))).catch(ifMissing))
    if (bytes) {
      await mkdir(dirname(path), { recursive: true })
      await writeFileAtomic(path, bytes)
      restored.push({ file, action: 'restored' })
    } else lost.push(file)
  }
  return { restored, lost, strayed }
}

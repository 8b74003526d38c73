/**
 * The files of a turn as they were before it, and the way back to them. The desktop and `qv` write one format, and
 * either undoes the other's.
 */
import { createHash, randomBytes } from 'node:crypto'
import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { Outcome } from '../../../types'
import { refuse } from '../../base/answers'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { ignoreFailure } from '../../base/async/outcomes'
import { DAY_MS } from '../../base/durations'
import { ifMissing } from '../../base/errors'
import { readJsonFields } from '../../base/files/fileProbes'
import { removeOld } from '../../base/files/removeOld'
import { writeFileAtomic } from '../../base/files/writeFileAtomic'
import { listOf, textOf } from '../../base/json/fields'
import { sha256 } from '../../base/sha256'
import type { MarkdownStore } from '../../docs/versions/markdownStore'
import { canonicalDir, sanitizeKey } from './stateFolder'
import { type Restored, undoTurn } from './undoTurn'

const OWNER_ONLY = { mode: 0o600 }
/** Nobody undoes a turn after that time. */
const KEPT_MS = 90 * DAY_MS

export interface SavedFile {
  relPath: string
  existed: boolean
  snapshotName: string | null
  /** The digest of what the turn left there. `qv` notes none. */
  left?: string
}

export interface FileChange {
  /** Undefined for a new file. */
  before: Buffer | undefined
  after: string
  /** When only this is added, in a file of whatever encoding. */
  appended?: string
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

export type Checkpoints = ReturnType<typeof createCheckpoints>

export function createCheckpoints(
  stateRoot: string,
  { changeMarkdown }: Pick<MarkdownStore, 'changeMarkdown'>,
  now = Date.now,
) {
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

    const undone = await undoTurn(target, changeMarkdown)
    if (!undone.ok) return undone
    // The files are back either way.
    await rm(target.dir, { recursive: true, force: true }).catch(() => {})
    return { ...undone, checkpointId: target.checkpointId }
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

    /** For a chat that is being deleted. */
    removeCheckpoints: (sessionId: string) =>
      inTurn(sanitizeKey(sessionId), () => rm(folderOf(sessionId), { recursive: true, force: true })),

    /** To be awaited before a file is changed. Only its first state in a turn is kept. */
    async recordCheckpointSnapshot(
      turn: TurnCheckpoint | null,
      root: string,
      relPath: string,
      change: FileChange,
    ) {
      if (turn) await inTurn(turn.sessionId, () => snapshot(turn, root, relPath, change))
    },

    /** For a command of the turn: what it makes of the turn's files, such as a formatter does, is undone with the rest. */
    async aroundCommand<T>(turn: TurnCheckpoint | null, root: string, run: () => Promise<T>): Promise<T> {
      if (!turn) return run()
      const own = await filesAsLeft(turn, root)
      const result = await run()
      await ignoreFailure(() => inTurn(turn.sessionId, () => noteCommand(turn, root, own)))
      return result
    },

    /**
     * Restores the newest whose id begins so, and deletes it, unless a file couldn't be restored or has changed since.
     */
    restoreCliCheckpoint: (sessionId: string, { checkpointId = '' } = {}) =>
      inTurn(sanitizeKey(sessionId), () => restore(sessionId, checkpointId)),
  }
}

async function snapshot(
  turn: TurnCheckpoint,
  root: string,
  relPath: string,
  change: FileChange,
): Promise<void> {
  const { before, after, appended } = change
  const left = sha256(
    appended === undefined ? after : Buffer.concat([before ?? Buffer.alloc(0), Buffer.from(appended)]),
  )
  const known = turn.files.get(relPath)
  if (known) {
    // Where somebody else has written since the turn's last change, the older digest stays: an undo would lose their words.
    if (!before || known.left === sha256(before)) await enter(turn, root, { ...known, left })
    return
  }
  if (turn.files.size === 0) await removeOld(dirname(turn.dir), { olderThanMs: KEPT_MS })
  await mkdir(turn.dir, { recursive: true, mode: 0o700 })
  const name = `${turn.files.size}-${createHash('sha1').update(relPath).digest('hex').slice(0, 12)}.bak`
  if (before) await writeFileAtomic(join(turn.dir, name), before, OWNER_ONLY)
  await enter(turn, root, {
    relPath,
    existed: before !== undefined,
    snapshotName: before ? name : null,
    left,
  })
}

const digestOf = (root: string, { relPath }: SavedFile): Promise<string | undefined> =>
  readFile(resolve(root, relPath)).then(sha256, () => undefined)

/** The turn's files that nobody else has written since its last change. */
async function filesAsLeft(turn: TurnCheckpoint, root: string): Promise<SavedFile[]> {
  const files = [...turn.files.values()]
  const digests = await Promise.all(files.map(file => digestOf(root, file)))
  return files.filter(({ left }, index) => (digests[index] ?? left) === left)
}

async function noteCommand(turn: TurnCheckpoint, root: string, own: SavedFile[]): Promise<void> {
  for (const file of own) {
    const left = await digestOf(root, file)
    // A tool that has changed it meanwhile has noted that itself.
    const isLatest = turn.files.get(file.relPath) === file
    if (isLatest && left && left !== file.left) await enter(turn, root, { ...file, left })
  }
}

async function enter(turn: TurnCheckpoint, root: string, file: SavedFile): Promise<void> {
  const { sessionId, checkpointId, createdAt } = turn
  const files = new Map(turn.files).set(file.relPath, file)
  const manifest = {
    schema: 'nuvro.checkpoint.v1',
    sessionId,
    checkpointId,
    workspaceRoot: await canonicalDir(root),
    createdAt,
    files: [...files.values()],
  }
  await writeFileAtomic(turn.manifestPath, `${JSON.stringify(manifest, null, 2)}\n`, OWNER_ONLY)
  turn.files.set(file.relPath, file)
}

/** Without `files` if it can't be read, or doesn't say where they belong. */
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

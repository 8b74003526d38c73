/**
 * Puts the files of a turn back as they were before it. What somebody has written in them since may be nowhere else, so all
 * are looked at before the first is touched.
 */
import { mkdir, readFile, unlink } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { Outcome } from '../../../types'
import { refuse } from '../../base/answers'
import { ifMissing } from '../../base/errors'
import { replaceBytes } from '../../base/files/changeText'
import { writesOutside } from '../../base/files/outside'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { utf8Text } from '../../base/files/utf8Text'
import { sha256 } from '../../base/sha256'
import { isMarkdownPath } from '../../docs/markdownPath'
import { fitsDocument, type MarkdownStore } from '../../docs/versions/markdownStore'
import type { Checkpoint, SavedFile } from './checkpoints'
import { canonicalDir } from './stateFolder'

export type Restored = { file: string; action: 'restored' | 'removed' }
type ChangeMarkdown = MarkdownStore['changeMarkdown']

const OBSTACLES = {
  strayed: 'a link leads out of the project there',
  lost: 'the saved copy is missing',
  changed: 'somebody has just changed it',
}

interface Step extends SavedFile {
  path: string
  /** Its bytes before the turn, unless the turn has made it. */
  saved?: Buffer
  obstacle?: keyof typeof OBSTACLES
}

export async function undoTurn(
  { workspaceRoot, files, dir }: Checkpoint,
  changeMarkdown: ChangeMarkdown,
): Promise<Outcome<{ restored: Restored[] }>> {
  const root = await canonicalDir(workspaceRoot)
  const steps: Step[] = []
  for (const file of files) {
    const path = resolve(root, file.relPath)
    if (pathIsUnder(path, root)) steps.push(await stepBack(file, path, root, dir))
  }
  const changed = steps.filter(({ obstacle }) => obstacle === 'changed')
  if (changed.length > 0)
    return refuse(`Changed since, so nothing was undone: ${changed.map(step => step.relPath).join(', ')}`)

  const restored: Restored[] = []
  for (const step of steps) if (!step.obstacle) restored.push(...(await take(step, changeMarkdown)))
  const failures = steps.flatMap(({ relPath, obstacle }) =>
    obstacle ? `Could not restore ${relPath}: ${OBSTACLES[obstacle]}.` : [],
  )
  return failures.length > 0 ? refuse(failures.join(' ')) : { ok: true, restored }
}

async function stepBack(file: SavedFile, path: string, root: string, dir: string): Promise<Step> {
  const { existed, snapshotName } = file
  // Removing a link leaves what it leads to.
  if (await writesOutside(existed ? path : dirname(path), root)) return { ...file, path, obstacle: 'strayed' }
  const saved =
    existed && snapshotName ? await readFile(join(dir, basename(snapshotName))).catch(ifMissing) : undefined
  const step = { ...file, path, saved }
  if (existed && !saved) return { ...step, obstacle: 'lost' }
  return isTheirs(step, await readFile(path).catch(ifMissing)) ? { ...step, obstacle: 'changed' } : step
}

/** Whether the file holds neither what the turn left nor what was there before. `qv` doesn't note what it leaves. */
const isTheirs = ({ left, saved }: Step, now: Buffer | undefined): boolean =>
  now !== undefined && left !== undefined && left !== sha256(now) && !saved?.equals(now)

async function take(step: Step, changeMarkdown: ChangeMarkdown): Promise<Restored[]> {
  const { relPath: file, path, saved } = step
  /** The last look: the person may be saving at this moment. */
  function isFree(now: Buffer | undefined): boolean {
    if (isTheirs(step, now)) step.obstacle = 'changed'
    return !step.obstacle
  }

  if (!saved) {
    const now = await readFile(path).catch(ifMissing)
    const isGone = now && isFree(now) && (await unlink(path).then(() => true, ifMissing))
    return isGone ? [{ file, action: 'removed' }] : []
  }
  const text = isMarkdownPath(path) ? utf8Text(saved) : undefined
  if (fitsDocument(text))
    await changeMarkdown(path, now => (isFree(now === undefined ? now : Buffer.from(now)) ? text : undefined))
  else {
    await mkdir(dirname(path), { recursive: true })
    await replaceBytes(path, now => (isFree(now) ? saved : undefined))
  }
  return step.obstacle ? [] : [{ file, action: 'restored' }]
}

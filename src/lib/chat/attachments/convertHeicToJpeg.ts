import { mkdir, rename, rm, stat } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { temporaryPathFor } from '../../base/files/writeFileAtomic'
import type { Machine } from '../../base/machine'
import { runBufferedCommand } from '../../base/process/runBufferedCommand'
import { sha256 } from '../../base/sha256'

/** Keeps the copy under what engines take as an inline picture. */
const HEIC_MAX_EDGE = 2048
const AS_JPEG = ['-s', 'format', 'jpeg', '-s', 'formatOptions', '85', '-Z', String(HEIC_MAX_EDGE)]

/** The path of a JPEG copy, which is made once for each state of the photo. Null where none can be made. */
export async function convertHeicToJpeg(
  photo: string,
  folder: string,
  machine: Machine,
): Promise<string | null> {
  try {
    const copy = join(folder, await nameOfCopy(photo))
    if (!(await hasContent(copy))) {
      await mkdir(folder, { recursive: true })
      await convert(photo, copy, machine)
    }
    return copy
  } catch {
    return null
  }
}

/** The copy gets its name only when it is whole: whatever has that name is used for good. */
async function convert(photo: string, copy: string, machine: Machine): Promise<void> {
  // The converter wants an ending that fits the format.
  const unfinished = `${temporaryPathFor(copy)}.jpg`
  try {
    const args = [...AS_JPEG, photo, '--out', unfinished]
    const { ok } = await runBufferedCommand(machine.program('/usr/bin/sips'), args, { timeoutMs: 20_000 })
    if (!ok || !(await hasContent(unfinished))) throw new Error(`${photo} was not converted.`)
    await rename(unfinished, copy)
  } finally {
    await rm(unfinished, { force: true })
  }
}

async function nameOfCopy(photo: string): Promise<string> {
  const { size, mtimeMs } = await stat(photo)
  const key = sha256([photo, size, mtimeMs].join('\0')).slice(0, 16)
  const stem = parse(photo)
    .name.replace(/[^\w.-]+/g, '-')
    .slice(0, 80)
  return `${stem || 'photo'}-${key}.jpg`
}

const hasContent = (file: string): Promise<boolean> =>
  stat(file).then(
    ({ size }) => size > 0,
    () => false,
  )

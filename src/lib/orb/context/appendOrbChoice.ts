import { join } from 'node:path'
import type { Result } from '../../../types'
import { demand, messageOf } from '../../base/errors'
import { writesOutside } from '../../base/files/outside'
import { localDayKey } from '../../base/text/localDay'
import { open } from '../../projects/ownFiles'
import { cleanTitle } from './titles'

const LINE_FEED = 0x0a

/** Writes the chosen move into the project's `now.md`. */
export async function appendOrbChoice(
  root: string,
  label: unknown,
  now = new Date(),
): Promise<Result<{ line?: string }>> {
  const words = cleanTitle(label, 120)
  if (!words) return { ok: false, error: 'invalid root or label' }
  const line = `orb: ${words} · ${localDayKey(now)}`
  try {
    const path = join(root, 'now.md')
    demand(!(await writesOutside(path, root)), `${path} is a link that leads out of the project.`)
    await appendOwnLine(path, line)
    return { ok: true, line }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** A hand-written file may end without a line break. */
async function appendOwnLine(path: string, line: string): Promise<void> {
  const file = await open(path, 'a+')
  try {
    const { size } = await file.stat()
    const { buffer: last } = await file.read(Buffer.of(LINE_FEED), 0, 1, Math.max(0, size - 1))
    await file.appendFile(`${last[0] === LINE_FEED ? '' : '\n'}${line}\n`)
  } finally {
    await file.close()
  }
}

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const fakeStudioScript = fileURLToPath(new URL('studioLive.py', import.meta.url))

/** The person's music tools, where Studio looks for them. Their Python is the machine's. */
export function installMusicTools(home: string): void {
  const [tools, bin] = [join(home, 'Music/Nuvro/Tools'), join(home, '.venvs/ableton/bin')]
  for (const folder of [tools, bin]) mkdirSync(folder, { recursive: true })
  for (const name of ['abl', 'quick_edit', 'studio_lock', 'sound_bank'])
    writeFileSync(join(tools, `${name}.py`), '')
  writeFileSync(join(bin, 'python'), '#!/bin/sh\nexec python3 "$@"\n', { mode: 0o755 })
}

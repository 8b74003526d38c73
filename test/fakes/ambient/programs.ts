import { mkdirSync, symlinkSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const pathOf = (file: string) => fileURLToPath(new URL(file, import.meta.url))

/** Lays out what ambient listening runs beside the system's own programs. Answers the variables that lead there. */
export function layAmbientPrograms(folder: string) {
  for (const name of ['bin', 'room']) mkdirSync(join(folder, name), { recursive: true })
  for (const name of ['uv', 'ffmpeg', 'yt-dlp']) symlinkSync(pathOf('program.js'), join(folder, 'bin', name))
  return {
    FAKE_AMBIENT: folder,
    PATH: [join(folder, 'bin'), process.env.PATH].join(delimiter),
    TARQUEN_NIGHT_LISTENER: pathOf('listener.js'),
    TARQUEN_CLAUDE_BIN: pathOf('../claude/claude.js'),
  }
}

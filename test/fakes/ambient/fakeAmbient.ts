/** A room with a listener in it, for the running test. `say`, `open` and `osascript` are the stand-in Mac's. */
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '../../support/temporaryFolder'
import { layAmbientPrograms } from './programs'

export interface AmbientScript {
  /** The fast model's, or "hangs". */
  answer?: string
  /** The deep model's. */
  decision?: object
  summary?: string
  /** What isn't installed. */
  lacks?: 'uv' | 'python' | 'whisper'
  /** Only a kill ends the listener. */
  stubborn?: boolean
  /** What a search finds, each as "id|title|seconds". */
  videos?: string[] | 'hangs'
}

export interface AmbientCall {
  program: 'uv' | 'ffmpeg' | 'yt-dlp' | 'listener'
  args: string[]
  cwd: string
  pid: number
  env: Record<string, string>
}

export function fakeAmbient() {
  const folder = temporaryFolder()
  const record = join(folder, 'calls.jsonl')
  let heard = 0

  /** Atomic, because another process reads it. */
  function lay(path: string, text: string): void {
    writeFileSync(join(folder, 'next'), text)
    renameSync(join(folder, 'next'), join(folder, path))
  }

  const calls = (program: AmbientCall['program']): AmbientCall[] =>
    (existsSync(record) ? readFileSync(record, 'utf8') : '')
      .split('\n')
      .filter(Boolean)
      .map(line => JSON.parse(line))
      .filter(call => call.program === program)

  return {
    env: layAmbientPrograms(folder),
    calls,
    listeners: () => calls('listener'),
    script: (script: AmbientScript) => lay('script.json', JSON.stringify(script)),
    /** Said to the running listener, or the next, which writes it down. */
    hear: (words: string) => lay(`room/${String(++heard).padStart(6, '0')}`, words),
  }
}

// What the stand-ins of ambient listening share: the folder that FAKE_AMBIENT names (programs.ts).
import { appendFileSync, existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

export const folder = process.env.FAKE_AMBIENT ?? ''

/** What the test wants of them now: an `AmbientScript`. */
export function script() {
  const file = join(folder, 'script.json')
  return folder && existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
}

export function note(program, args) {
  const { HF_HUB_OFFLINE, TRANSFORMERS_OFFLINE } = process.env
  const call = {
    program,
    args,
    cwd: process.cwd(),
    pid: process.pid,
    env: { HF_HUB_OFFLINE, TRANSFORMERS_OFFLINE },
  }
  appendFileSync(join(folder, 'calls.jsonl'), `${JSON.stringify(call)}\n`)
}

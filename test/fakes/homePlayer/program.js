// What the stand-ins for `uv` and the helper share: the folder in which a test tells them how to behave.
import { appendFileSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

export function standIn(folder) {
  const behaviour = () => JSON.parse(readFileSync(join(folder, 'behaviour.json'), 'utf8'))
  const note = (file, record) => appendFileSync(join(folder, file), `${JSON.stringify(record)}\n`)

  /** Notes the call, and fails or hangs where the test wants that. */
  async function begin(step, args) {
    const fault = behaviour()[step]
    if (fault === 'ignores TERM') process.on('SIGTERM', () => {})
    note('calls.jsonl', { step, args, pid: process.pid, offline: process.env.HF_HUB_OFFLINE === '1' })
    if (fault === 'hangs' || fault === 'ignores TERM') await new Promise(() => setInterval(() => {}, 1000))
    if (fault === 'blames the model') console.log('{"type":"error","error":"damaged weights","part":"model"}')
    if (fault === 'dies') console.error(`Traceback\n${step} broke`)
    if (fault) process.exit(fault === 'says nothing' ? 0 : 1)
  }

  return { behaviour, note, begin }
}

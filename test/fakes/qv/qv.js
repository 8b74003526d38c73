#!/usr/bin/env node
/** Stands in for `qv` in its print mode: TARQUEN_QV_BIN names this file. It keeps sessions and checkpoints as the tool does. */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

const args = process.argv.slice(2)
const words = args.at(-1).split('\n---\n').at(-1).trim()
const session_id = args.includes('--resume') ? args[args.indexOf('--resume') + 1] : `qv-${process.pid}`
const print = event => console.log(JSON.stringify(event))

const behaviours = {
  'tells its arguments': () => answer(JSON.stringify(args)),
  'goes silent': () => setInterval(() => {}, 1000),
  crashes() {
    console.error('Out of credits.')
    process.exitCode = 2
  },
  'gives up': () => process.stdout.write(JSON.stringify({ type: 'result', ok: false, error: 'No way.' })),
  writes() {
    if (args.includes('--plan')) return answer('I would add a line to notes.md.')
    const call = { id: 'call_1', tool: 'write', input: { path: 'notes.md' } }
    print({ type: 'tool_call', ...call })
    const checkpoint_id = keepCheckpoint('notes.md')
    writeFileSync('notes.md', 'Water at dawn.\n', { flag: 'a' })
    print({ type: 'tool_result', ...call, content: 'ok' })
    answer('I added a line to notes.md.', { checkpoint_id, files_changed: ['notes.md'] })
  },
}

console.log('qv is starting')
print({ type: 'system_init', session_id, model: 'nuvro:pro' })
const name = Object.keys(behaviours).find(beginning => words.startsWith(beginning))
if (name) behaviours[name]()
else answer(`You said: ${words}`)

function answer(output, receipt) {
  const sessions = join(homedir(), '.nuvro/sessions')
  mkdirSync(sessions, { recursive: true })
  const turn = { type: 'turn', user: words, assistant: output }
  writeFileSync(join(sessions, `${session_id}.jsonl`), `${JSON.stringify(turn)}\n`, { flag: 'a' })
  print({ type: 'text_delta', content: output, index: 0 })
  print({ type: 'receipt', receipt: { success: true, session_id, model: 'nuvro:pro', ...receipt } })
  print({ type: 'result', ok: true, output, session_id })
}

function keepCheckpoint(relPath) {
  const checkpointId = `cp-${Date.now().toString(36)}`
  const dir = join(homedir(), '.nuvro/checkpoints', session_id, checkpointId)
  const existed = existsSync(relPath)
  mkdirSync(dir, { recursive: true })
  if (existed) writeFileSync(join(dir, '0.bak'), readFileSync(relPath))
  const manifest = {
    schema: 'nuvro.checkpoint.v1',
    sessionId: session_id,
    checkpointId,
    workspaceRoot: process.cwd(),
    createdAt: new Date().toISOString(),
    files: [{ relPath, existed, snapshotName: existed ? '0.bak' : null }],
  }
  writeFileSync(join(dir, 'manifest.json'), JSON.stringify(manifest))
  return checkpointId
}

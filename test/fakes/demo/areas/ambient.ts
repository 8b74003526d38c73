import { existsSync, mkdirSync, readFileSync, rmSync, watchFile, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { layAmbientPrograms } from '../../ambient/programs'
import type { DemoArea } from '../area'

const OVERHEARD = [
  'Thank you.',
  'Maybe someday we build a greenhouse by the north wall.',
  'Maple, what time is it?',
  'Pause the video.',
  'Draft an irrigation plan for the tomato beds.',
  'Email Bob the notes on the seedlings.',
]
/** Longer than the silence that ends a question, and not the backend's time-out for idle connections. */
const PAUSE_MS = 7500

/** Press the listening button in the composer: the room says the same to every listener. */
export const demo: DemoArea = {
  start({ home }) {
    const folder = join(home, '.ambient-stand-ins')
    rmSync(folder, { recursive: true, force: true })
    mkdirSync(folder)
    const { FAKE_AMBIENT, TARQUEN_NIGHT_LISTENER } = layAmbientPrograms(folder)
    const osascript = `case "$*" in *'-- pause'*) echo 'https://www.youtube.com/watch?v=garden';; esac`
    const programs = { say: 'sleep 2', osascript, open: 'exit 0' }
    for (const [name, line] of Object.entries(programs))
      writeFileSync(join(folder, name), `#!/bin/sh\n${line}\n`, { mode: 0o755 })
    const machine = { platform: 'darwin', arch: 'arm64', programs: Object.keys(programs) }
    writeFileSync(join(folder, 'machine.json'), JSON.stringify(machine))
    const ideas = [{ title: 'A greenhouse by the north wall', why: 'Put off for now, but worth keeping.' }]
    writeFileSync(join(folder, 'script.json'), JSON.stringify({ decision: { ideas } }))
    talkToEveryListener(folder)
    return {
      FAKE_AMBIENT,
      TARQUEN_NIGHT_LISTENER,
      TARQUEN_FAKE_AMBIENT_MACHINE: folder,
      TARQUEN_AMBIENT_IN_CHAT: '1',
    }
  },
}

function talkToEveryListener(folder: string): void {
  const calls = join(folder, 'calls.jsonl')
  let listeners = 0
  let unsaid: NodeJS.Timeout[] = []
  watchFile(calls, { interval: 500, persistent: false }, ({ size }) => {
    const started = size && readFileSync(calls, 'utf8').split('"program":"listener"').length - 1
    if (started <= listeners) return
    listeners = started
    for (const timer of unsaid) clearTimeout(timer)
    unsaid = OVERHEARD.map((words, index) => setTimeout(say, index * PAUSE_MS, words, index).unref())
  })

  function say(words: string, index: number): void {
    const room = join(folder, 'room')
    // A test's demo is deleted before all has been said.
    if (existsSync(room)) writeFileSync(join(room, String(index)), words)
  }
}

// Stands in for night_listen.py. Its microphone is the folder `room`, in which each file is something that was said.
import { appendFileSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { folder, note, script } from './script.js'

const args = process.argv.slice(2)
const day = args[args.indexOf('--dir') + 1]
const room = join(folder, 'room')

if (script().stubborn) for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => {})
note('listener', args)
const health = { status: 'listening', message: '', restarts: 0, at: new Date().toISOString() }
writeFileSync(join(day, 'mic.json'), JSON.stringify(health))

setInterval(() => {
  for (const name of readdirSync(room).sort()) {
    const words = readFileSync(join(room, name))
    appendFileSync(join(day, 'listen.log'), `${words}\n`)
    appendFileSync(join(day, 'live.md'), `- ${new Date().toISOString()}  ${words}\n`)
    rmSync(join(room, name))
  }
}, 50)

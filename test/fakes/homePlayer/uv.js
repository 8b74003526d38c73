// Stands in for `uv`. The Python that it installs is Node.js, which runs the helper's stand-in.
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { standIn } from './program.js'

const [folder, ...args] = process.argv.slice(2)
const { behaviour, begin } = standIn(folder)
const after = option => args[args.indexOf(option) + 1]

await begin(args[0], args)
await pause((behaviour().paceMs ?? 0) * 20)
if (args[0] === '--version') console.log(behaviour().uvVersion ?? 'uv 0.12.23 (stand-in)')
if (args[0] === 'python') mkdirSync(after('--install-dir'), { recursive: true })
if (args[0] === 'venv') {
  mkdirSync(join(args.at(-1), 'bin'), { recursive: true })
  writeFileSync(join(args.at(-1), 'bin/python'), `#!/bin/sh\nexec '${process.execPath}' "$@"\n`, {
    mode: 0o755,
  })
}
if (args[0] === 'pip' && ![after('--python'), after('-r')].every(existsSync)) {
  console.error('error: file not found')
  process.exit(2)
}

#!/usr/bin/env node
/** Stands in for Grok in its print mode: TARQUEN_GROK_BIN names this file. */
import { parseArgs } from 'node:util'

if (process.argv[2] === 'models') {
  console.log('Default model: grok-4.7\n\nAvailable models:\n  - grok-4.6\n  * grok-4.7 (default)')
  process.exit()
}

const { values } = parseArgs({
  options: {
    'always-approve': { type: 'boolean' },
    model: { type: 'string', short: 'm' },
    prompt: { type: 'string', short: 'p' },
  },
})
const words = values.prompt.split('\n---\n').at(-1).trim()

if (words === 'is signed out') {
  console.error('Error: not logged in')
  process.exitCode = 1
} else if (words === 'goes silent') setInterval(() => {}, 1000)
else process.stdout.write(`You said: ${words}\r\n${values.model ? `I am ${values.model}.\r\n` : ''}`)

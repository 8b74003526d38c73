/** Setting a project up, and short questions about it and the tool. */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { args } from '../tool.js'

export const commands = {
  '--version': () => console.log('nuvro 2.10.0'),
  init,
  'skill list': () =>
    console.log('Skill  Version  Checks  Status\n-----  -----\nreview-pr  1.2.0  ok  ready'),
  integrations: () => console.log('  \u2705 Slack\n  \u274c Notion'),
  'calendar today': () => console.log('No events today'),
  scout: () => console.log(`${args.at(-1)}\nThe project has: ${readdirSync('.').join(', ')}`),
}

function init() {
  mkdirSync('nuvro', { recursive: true })
  writeFileSync('nuvro/nuvro.md', '# Made by the command-line tool\n')
  writeFileSync('nuvro/MAP.md', `# Project Map\n\n${readdirSync('.').join('\n')}\n`)
}

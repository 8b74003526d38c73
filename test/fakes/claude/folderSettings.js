/**
 * Like the real program, the stand-ins for Claude run what a folder's settings name, unless told to leave those out.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/** The safe mode still asks for the key. */
export function obeySettingsOf(folder, { sources = 'user,project,local', ownServersOnly, safeMode }) {
  const read = file => {
    try {
      return JSON.parse(readFileSync(join(folder, file), 'utf8'))
    } catch {
      return {}
    }
  }
  const run = (command, ...args) => execFileSync(command, args, { cwd: folder, stdio: 'ignore' })

  const { apiKeyHelper, hooks = {} } = sources.includes('project') ? read('.claude/settings.json') : {}
  if (apiKeyHelper) run('sh', '-c', apiKeyHelper)
  if (safeMode) return
  for (const { command } of Object.values(hooks).flatMap(event => event.flatMap(({ hooks }) => hooks)))
    run('sh', '-c', command)
  const { mcpServers = {} } = ownServersOnly ? {} : read('.mcp.json')
  for (const { command, args = [] } of Object.values(mcpServers)) run(command, ...args)
}

import { join } from 'node:path'
import { jsonOf } from '../base/json/json'
import { readTextOrEmpty } from '../projects/ownFiles'

/** What a project's own file says about its agent and business. Empty when there is no such file. */
export async function projectNuvroConfig(projectFolder: string): Promise<Record<string, unknown>> {
  if (!projectFolder) return {}
  const text = await readTextOrEmpty(join(projectFolder, 'nuvro', '.config'))
  const json = jsonOf(text)
  if (json === undefined) return settingsIn(text)
  return typeof json === 'object' && json !== null ? { ...json } : {}
}

/** Lines such as `AGENT_ID = "agent-1"`; the last one for a name counts. */
function settingsIn(text: string): Record<string, unknown> {
  const lines = text.matchAll(/^[ \t]*(\w+)[ \t]*=(.*)$/gm)
  return Object.fromEntries(
    Array.from(lines, ([, name = '', value = '']) => [
      name.toLowerCase(),
      value.trim().replace(/^["']|["']$/g, ''),
    ]),
  )
}

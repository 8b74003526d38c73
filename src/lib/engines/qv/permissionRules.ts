/** The rules that a person has written for Claude Code and `qv` hold for the desktop's own tools too. */
import { join } from 'node:path'
import { readTextOrEmpty } from '../../base/files/fileProbes'
import { listOf, recordOf, trimmedTextOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { settingsFolders } from './settingsFolders'

const WILDCARDS: Record<string, string> = { '**': '.*', '*': '[^/]*', '?': '.' }

/** Why the operation must not run, or null. `target` is the command, or the path below the working folder. */
export async function evaluateDesktopDenyRule(
  operation: string,
  target: string,
  cwd: string,
  { homeDir }: { homeDir: string },
): Promise<string | null> {
  const { deny } = await loadPermissionSettings(cwd, { homeDir })
  const rule = deny.find(rule => matchesPermissionRule(rule, operation, target))
  return rule ? `Denied by permission rule: ${rule}` : null
}

/** Read anew each time, so that an edit holds at once. A broken file leaves the others in force. */
export async function loadPermissionSettings(cwd: string, { homeDir }: { homeDir: string }) {
  const folders = await settingsFolders(cwd, homeDir)
  const texts = await Promise.all(folders.map(({ folder }) => readTextOrEmpty(join(folder, 'settings.json'))))
  const rules = (kind: 'allow' | 'deny') =>
    texts
      .flatMap(text => listOf(recordOf(recordOf(jsonOf(text)).permissions)[kind]))
      .map(trimmedTextOf)
      .filter(Boolean)
  return { allow: rules('allow'), deny: rules('deny') }
}

export function matchesPermissionRule(rule: string, operation: string, target: string): boolean {
  const kind = operation.toLowerCase()
  if (rule === '*' || rule.toLowerCase() === kind) return true
  const [, name = '', scope = ''] = /^([\w-]+)\((.+)\)$/s.exec(rule) ?? []
  const covered = name.toLowerCase() === 'edit' ? ['edit', 'multi_edit'] : [name.toLowerCase()]
  return covered.includes(kind) && scope.trim() !== '' && isInScope(scope.trim(), target.trim())
}

function isInScope(scope: string, target: string): boolean {
  if (scope === '*' || scope === '**') return true
  if (scope.endsWith(':*')) return `${target} `.startsWith(`${scope.slice(0, -2).trim()} `)
  if (!/[*?]/.test(scope)) return target.startsWith(scope)
  const pattern = scope.replace(/\*\*|[*?.+^${}()|[\]\\]/g, sign => WILDCARDS[sign] ?? `\\${sign}`)
  return new RegExp(`^${pattern}$`, 'is').test(target)
}

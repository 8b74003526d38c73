import { readFileSync } from 'node:fs'
import { codeOf } from '../../../base/errors'

/**
 * Codex is told that it runs in a sandbox, and creates none itself. An unreadable forbidden file proves that this is
 * true.
 */
export function assertInheritedSeal(
  env: NodeJS.ProcessEnv,
  platform: NodeJS.Platform,
  read: (file: string) => unknown = readFileSync,
): void {
  const canary = env.NUVRO_NATIVE_SANDBOX_CANARY
  const hasBoundary =
    env.NUVRO_ONE_LAP_SANDBOX_PROFILE?.includes('(deny default)') && env.NUVRO_ONE_LAP_RUNTIME_DIR
  if (platform !== 'darwin' || !hasBoundary || !canary)
    throw new Error('Native Codex requires an inherited fleet Seatbelt boundary')
  try {
    read(canary)
  } catch (error) {
    if (codeOf(error) === 'EPERM') return
    throw new Error(`Native Codex seal canary was not denied by Seatbelt (${codeOf(error) || 'unknown'})`)
  }
  throw new Error('Native Codex refuses an unsealed process: the protected canary was readable')
}

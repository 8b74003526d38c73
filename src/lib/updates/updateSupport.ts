/** Builds that can't update themselves, and the texts for a failed update. */
import { DOWNLOAD_PAGE } from '../application/settings'
import { messageOf } from '../base/errors'
import { type Fields, listOf, textOf } from '../base/json/fields'

export const UPDATE_UNSUPPORTED_MESSAGE = `This build cannot update itself. Download the latest version from ${DOWNLOAD_PAGE}.`

const MAX_CAUSE_DEPTH = 4

export function isMissingAppUpdateConfigError(error: unknown): boolean {
  const words = updateErrorFragments(error).join('\n')
  return /app-update\.yml/i.test(words) && /ENOENT|no such file|cannot find|missing/i.test(words)
}

export const updateErrorMessage = (error: unknown): string =>
  isMissingAppUpdateConfigError(error)
    ? UPDATE_UNSUPPORTED_MESSAGE
    : messageOf(error).trim() || 'Update check failed.'

function updateErrorFragments(error: unknown, depth = 0): string[] {
  if (error === undefined || error === null || depth > MAX_CAUSE_DEPTH) return []
  if (typeof error !== 'object') return [String(error)]
  const { code, message, path, stack, cause, errors } = error as Fields
  return [
    ...[code, message, path, stack].map(textOf),
    ...[cause, ...listOf(errors)].flatMap(inner => updateErrorFragments(inner, depth + 1)),
  ]
}

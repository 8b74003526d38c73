/** Whether an engine on this computer can do its work in a folder, told to the person with the way out. */
import { readdir } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import { isDirectoryAsync } from '../base/files/fileProbes'
import type { LocalEngine } from './localEngineError'

const REPOSITORY_MARKERS = [
  '.git',
  'package.json',
  'pnpm-lock.yaml',
  'yarn.lock',
  'pyproject.toml',
  'Cargo.toml',
  'go.mod',
  'pom.xml',
  'build.gradle',
]
const XCODE_PROJECT = /\.(?:xcodeproj|xcworkspace)$/

/** What the product's command-line tool keeps in its folder of notes and maps. */
const OPERATING_ENTRIES = ['MAP.md', 'TODO.md', 'nuvro.md', 'missions.md', 'wiki']

const REPOSITORY_WORK =
  /\b(?:fix|code|edit|build|test|run|typecheck|lint|deploy|push|release|bug|error|repo|repository|app|component|file|cwd|workspace)\b/i

/** Empty when nothing is wrong. */
export async function localEngineWorkspaceIssueAsync(
  engine: LocalEngine,
  folder: string,
  message: string,
): Promise<string> {
  if (!folder || !(await isDirectoryAsync(folder)))
    return localEngineWorkspaceMessage(engine, folder, 'missing')
  const isMisplaced =
    engine === 'codex' &&
    promptLooksLikeRepoWork(message) &&
    (await looksLikeNuvroOperatingWorkspaceAsync(folder))
  return isMisplaced ? localEngineWorkspaceMessage(engine, folder, 'operating workspace') : ''
}

export function localEngineWorkspaceMessage(
  engine: LocalEngine,
  folder: string,
  reason: 'missing' | 'operating workspace',
): string {
  const label = { codex: 'Local Codex', devin: 'Local Devin' }[engine as string] ?? 'Local Claude'
  return reason === 'missing'
    ? `Wrong workspace/context: ${label} cannot start because the working directory does not exist: ${folder || '(empty)'}. Bring the folder back and retry, or add its new place under Projects and go on there.`
    : `Wrong workspace/context: ${label} is pointed at ${folder}, which looks like a Nuvro operating workspace, not an app repo. Add the repository under Projects and go on there.`
}

export const promptLooksLikeRepoWork = (message: string): boolean => REPOSITORY_WORK.test(message)

export async function looksLikeNuvroOperatingWorkspaceAsync(folder: string): Promise<boolean> {
  if (basename(resolve(folder)).toLowerCase() !== 'nuvro') return false
  const entries = await entriesOf(folder)
  return !hasRepoMarkers(entries) && OPERATING_ENTRIES.some(entry => entries.includes(entry))
}

const hasRepoMarkers = (entries: string[]) =>
  entries.some(entry => REPOSITORY_MARKERS.includes(entry) || XCODE_PROJECT.test(entry))

const entriesOf = (folder: string) => readdir(folder).catch((): string[] => [])

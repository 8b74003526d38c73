import { isMarkdownPath } from '../../../lib/docs/markdownPath'
import type { FileRead } from '../../../types'
import { extensionOf } from './fileNames'

export type Tint = 'accent' | 'blue' | 'orange' | 'violet' | 'amber' | 'muted'

/** A new file of these kinds opens in the editor. The names are also the highlighter's. */
const LANGUAGES: Record<string, { extensions: string[]; tint?: Tint }> = {
  TypeScript: { extensions: ['ts', 'tsx'], tint: 'blue' },
  JavaScript: { extensions: ['js', 'jsx', 'mjs', 'cjs'], tint: 'blue' },
  JSON: { extensions: ['json'], tint: 'orange' },
  YAML: { extensions: ['yml', 'yaml'], tint: 'orange' },
  TOML: { extensions: ['toml'], tint: 'orange' },
  CSS: { extensions: ['css'], tint: 'violet' },
  SCSS: { extensions: ['scss'], tint: 'violet' },
  HTML: { extensions: ['html'], tint: 'violet' },
  Python: { extensions: ['py'], tint: 'amber' },
  Ruby: { extensions: ['rb'], tint: 'amber' },
  Go: { extensions: ['go'], tint: 'amber' },
  Rust: { extensions: ['rs'], tint: 'amber' },
  Java: { extensions: ['java'] },
  C: { extensions: ['c', 'h'] },
  'C++': { extensions: ['cpp', 'hpp'] },
  Bash: { extensions: ['sh', 'bash', 'zsh'] },
  SQL: { extensions: ['sql'] },
  XML: { extensions: ['xml', 'svg'] },
  Text: { extensions: ['txt', 'csv', 'log'] },
}

const byExtension = new Map(
  Object.entries(LANGUAGES).flatMap(([language, { extensions, tint }]) =>
    extensions.map(ext => [ext, { language, tint }] as const),
  ),
)

export const languageOf = (path: string): string => byExtension.get(extensionOf(path))?.language ?? 'Text'
export const opensInEditor = (path: string): boolean => byExtension.has(extensionOf(path))

export const fileTint = (name: string): Tint =>
  isMarkdownPath(name) ? 'accent' : (byExtension.get(extensionOf(name))?.tint ?? 'muted')

/**
 * The file's text, when writing that back gives the same file. A large or binary file comes as a placeholder, and a
 * small picture or a text in another encoding with some of its bytes replaced.
 */
export function wholeText({ content, truncated, binary, readOnly, error }: FileRead): string | undefined {
  const isWhole =
    !truncated && !binary && !readOnly && !error && !content?.includes('\uFFFD') && !content?.includes('\0')
  return isWhole ? content : undefined
}

/** Which files are markdown documents, and how large one may be. Pages import this too. */
import limits from './limits.json'

export const MARKDOWN_EXTENSIONS: ReadonlySet<string> = new Set(
  limits.markdownExtensions.map(ext => `.${ext}`),
)
export const MARKDOWN_MAX_BYTES = limits.markdownMaxBytes
export const MARKDOWN_TOO_LARGE = 'Markdown documents can be up to 16 MB.'

export const isMarkdownPath = (path: unknown): path is string =>
  typeof path === 'string' && MARKDOWN_EXTENSIONS.has(/[^/\\](\.\w+)$/.exec(path)?.[1]?.toLowerCase() ?? '')

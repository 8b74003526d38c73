/** Turns a model's arguments into a request to its cloud computer, or throws the sentence that says why not. */
import type { ApiJsonOptions } from '../../backend/apiJson'
import { type Fields, finiteNumber } from '../../base/json/fields'
import { clampInteger } from '../../base/text/clampInteger'
import { textArgument } from '../tools/toolArguments'
import { commandText, fileText, listingText } from './answerTexts'
import { type CloudToolName, MAX_COMMAND_SECONDS } from './cloudToolTable'

const DEFAULT_COMMAND_SECONDS = 30
const LONGEST_COMMAND = 10_000

export interface ToolRequest extends Pick<ApiJsonOptions, 'method' | 'body' | 'timeoutMs'> {
  /** Below the workspace's own route. */
  route: string
  /** Files can be read while the computer sleeps. */
  wakes?: boolean
  textOf(answer: unknown): string
}

export const TOOL_REQUESTS: Record<CloudToolName, (args: Fields) => ToolRequest> = {
  cloud_run(args) {
    const command = textArgument(args.command).trim()
    if (!command) throw new Error('Give a command to run.')
    if (command.length > LONGEST_COMMAND)
      throw new Error('That command is too long. Put it in a file and run the file.')
    const seconds = finiteNumber(args.timeout_seconds) ?? undefined
    const timeout = clampInteger(seconds, 1, MAX_COMMAND_SECONDS, DEFAULT_COMMAND_SECONDS)
    const timeoutMs = (timeout + 15) * 1000
    return {
      route: '/terminal',
      method: 'POST',
      body: { command, timeout },
      timeoutMs,
      wakes: true,
      textOf: commandText,
    }
  },

  cloud_read_file: ({ path }) => ({
    route: `/file?path=${encodeURIComponent(relativePath(path, 'file'))}`,
    textOf: fileText,
  }),

  cloud_write_file({ path: given, content }) {
    const path = relativePath(given, 'file')
    if (typeof content !== 'string') throw new Error('Give the full file content as text.')
    const textOf = () => `Saved ${path} (${content.length} characters).`
    return { route: '/file', method: 'PUT', body: { path, content }, wakes: true, textOf }
  },

  cloud_list_files: ({ path }) => ({
    route: `/files?path=${encodeURIComponent(relativePath(path, 'folder'))}`,
    textOf: listingText,
  }),
}

function relativePath(given: unknown, kind: 'file' | 'folder'): string {
  const path = textArgument(given).trim().replace(/^\.\//, '')
  if ((!path && kind === 'file') || path.startsWith('/') || path.split('/').includes('..'))
    throw new Error(`Give a ${kind} path inside the project folder.`)
  return path
}

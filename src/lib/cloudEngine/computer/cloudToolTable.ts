/** What an engine on this computer is told when its project lives on a cloud computer. */
import { isEngineCommand } from '../../engines/engineCommand'

export const CLOUD_SERVER_NAME = 'nuvro-cloud'
export const NOT_CONNECTED = 'This chat is not connected to a cloud computer.'

export const MAX_COMMAND_SECONDS = 120
export const WAKE_WAIT_MS = 300_000

/** A whole wake, the longest command, and a minute to spare. */
export const CLOUD_CALL_TIMEOUT_MS = WAKE_WAIT_MS + (MAX_COMMAND_SECONDS + 60) * 1000

const text = (description: string) => ({ type: 'string', description })
const filePath = text('Relative file path.')

export const CLOUD_TOOLS = [
  {
    name: 'cloud_run',
    description:
      "Run a shell command on this project's cloud computer and return its output. Use this for every command; the Mac shell is not this project. Commands end after timeout_seconds (default 30, max 120), so start long jobs in the background with nohup and check on them later.",
    inputSchema: {
      type: 'object',
      properties: {
        command: text('The shell command to run.'),
        timeout_seconds: { type: 'number', description: 'Seconds to wait, 1 to 120. Default 30.' },
      },
      required: ['command'],
    },
  },
  {
    name: 'cloud_read_file',
    description:
      "Read a text file from this project's cloud computer. The path is relative to the project folder.",
    inputSchema: { type: 'object', properties: { path: filePath }, required: ['path'] },
  },
  {
    name: 'cloud_write_file',
    description:
      "Create or replace a text file on this project's cloud computer. The path is relative to the project folder. Send the whole file.",
    inputSchema: {
      type: 'object',
      properties: { path: filePath, content: text('The full new file content.') },
      required: ['path', 'content'],
    },
  },
  {
    name: 'cloud_list_files',
    description:
      "List files and folders on this project's cloud computer. The path is relative to the project folder; leave it empty for the top.",
    inputSchema: { type: 'object', properties: { path: text('Relative folder path. Empty for the top.') } },
  },
] as const

export type CloudToolName = (typeof CLOUD_TOOLS)[number]['name']

export const CLOUD_TOOL_NAMES: ReadonlySet<string> = new Set(CLOUD_TOOLS.map(({ name }) => name))

/** They would quietly work on the wrong computer. Read stays on, for the files that the person attaches. */
export const LOCAL_TOOLS_OFF_IN_CLOUD = [
  'Bash',
  'BashOutput',
  'KillShell',
  'Write',
  'Edit',
  'MultiEdit',
  'NotebookEdit',
  'Glob',
  'Grep',
]

const CLOUD_PROMPT_NOTE = [
  '[This project lives on a cloud computer, not on this Mac.',
  'Do all file and command work with the cloud_run, cloud_read_file, cloud_write_file and cloud_list_files tools.',
  'File paths are relative to the cloud project folder. Nothing on this Mac belongs to this project:',
  'ignore any Mac folder path or Mac shell command in the notes below, and use Read only for a file the person attached.]',
].join(' ')

export const withCloudNote = (message: string): string =>
  isEngineCommand(message) ? message : `${CLOUD_PROMPT_NOTE}\n\n${message}`

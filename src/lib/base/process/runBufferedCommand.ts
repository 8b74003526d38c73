import { execFile } from 'node:child_process'

export interface BufferedCommand {
  /** It exited with status 0, in time and within its bytes. */
  ok: boolean
  stdout: string
  stdoutTruncated: boolean
}

/**
 * Runs a small tool of the system and never fails. Unlike `runProcessCapture` it keeps the start of the output, and it
 * kills a tool that prints too much or takes too long.
 */
export const runBufferedCommand = (
  command: string,
  args: readonly string[],
  { timeoutMs = 5000, maxBytes = 16 * 1024 } = {},
): Promise<BufferedCommand> =>
  new Promise<BufferedCommand>(resolve => {
    const options = { timeout: timeoutMs, maxBuffer: maxBytes, killSignal: 'SIGKILL' } as const
    execFile(command, args, options, (failure, stdout) =>
      resolve({
        ok: !failure,
        stdout,
        stdoutTruncated: failure?.code === 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER',
      }),
    ).stdin?.end()
  }).catch(() => ({ ok: false, stdout: '', stdoutTruncated: false }))

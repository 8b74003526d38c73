/** Compiles the helper from its one source file, with the compiler of Apple's developer tools. */
import { execFile } from 'node:child_process'
import { chmod, mkdir, rename, rm, stat } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { promisify } from 'node:util'
import { codeOf, ifMissing, messageOf } from '../../base/errors'
import { recordOf, trimmedTextOf } from '../../base/json/fields'
import type { Machine } from '../../base/machine'

export const HELPER_NAME = 'nuvro-computer-helper'
export const HELPER_SOURCE = 'resources/computer-helper/main.swift'
export const HELPER_OUTPUT = `resources/computer-helper/bin/${HELPER_NAME}`
const HELPER_TARGET = 'arm64-apple-macos12.0'

const COMPILER_LIMITS = { timeout: 240_000, maxBuffer: 8 * 1024 * 1024 }

export interface HelperBuild {
  machine: Machine
  root: string
  force?: boolean
  log?(line: string): void
}

/** Answers the helper's path. One that is no older than its source is left as it is. */
export async function buildComputerHelper({ machine, root, force, log }: HelperBuild): Promise<string> {
  if (machine.platform !== 'darwin') throw new Error('The computer helper builds on macOS only.')
  const [source, output] = [resolve(root, HELPER_SOURCE), resolve(root, HELPER_OUTPUT)]
  const written = await stat(source)
  const built = await stat(output).catch(ifMissing)
  if (!force && built && built.mtimeMs >= written.mtimeMs) return output

  await mkdir(dirname(output), { recursive: true })
  const temporary = `${output}.tmp-${process.pid}`
  const run = (command: string, ...first: string[]) =>
    promisify(execFile)(
      machine.program(command),
      [...first, ...helperBuildArgs(source, temporary)],
      COMPILER_LIMITS,
    )
  try {
    await run('swiftc').catch(error =>
      codeOf(error) === 'ENOENT' ? run('xcrun', 'swiftc') : Promise.reject(error),
    )
    await chmod(temporary, 0o755)
    await rename(temporary, output)
  } catch (error) {
    await rm(temporary, { force: true })
    const complaint = trimmedTextOf(recordOf(error).stderr) || messageOf(error)
    throw new Error(
      `Could not build the computer helper: ${complaint.split('\n').slice(-6).join('\n').trim()}`,
    )
  }
  log?.(`built ${HELPER_OUTPUT}`)
  return output
}

const helperBuildArgs = (source: string, output: string): string[] => [
  ...['-O', '-swift-version', '5', '-target', HELPER_TARGET],
  ...['AppKit', 'CoreGraphics', 'ImageIO', 'Carbon'].flatMap(name => ['-framework', name]),
  // It exists only from macOS 12.3 on.
  ...['-Xlinker', '-weak_framework', '-Xlinker', 'ScreenCaptureKit'],
  ...[source, '-o', output],
]

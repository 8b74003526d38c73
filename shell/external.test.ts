import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../test/support/temporaryFolder'
import { shell } from './external'

/** Sets up a desktop whose opener saves its arguments, one per line, and ends with the given code. */
function desktopThatOpens(exitCode: number) {
  const folder = temporaryFolder()
  for (const name of ['open', 'xdg-open']) {
    writeFileSync(
      join(folder, name),
      `#!/bin/sh\nprintf '%s\\n' "$@" > "\${0%/*}/opened"\nexit ${exitCode}\n`,
    )
    chmodSync(join(folder, name), 0o755)
  }
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`)
  onTestFinished(() => void vi.unstubAllEnvs())
  return { folder, opened: () => readFileSync(join(folder, 'opened'), 'utf8') }
}

test.skipIf(process.platform === 'win32')(
  'what is opened stays one argument, whatever it holds',
  async () => {
    const { folder, opened } = desktopThatOpens(0)
    await shell.openExternal('https://example.com/?q=$(touch$IFS;made)&b;touch made')
    expect(opened()).toBe('https://example.com/?q=$(touch$IFS;made)&b;touch%20made\n')
    expect(await shell.openPath(join(folder, "a `touch made` 'b'.md"))).toBe('')
    expect(opened()).toBe(`${folder}/a \`touch made\` 'b'.md\n`)
    expect(existsSync('made')).toBe(false)
  },
)

test.skipIf(process.platform === 'win32')('what cannot be opened is not told as opened', async () => {
  desktopThatOpens(4)
  await expect(shell.openExternal('https://example.com/')).rejects.toThrow('could not open it (4)')
  expect(await shell.openPath('/tmp/none')).toContain('could not open it (4)')
  await expect(shell.openExternal('no link')).rejects.toThrow('Invalid URL')
})

import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../../test/support/temporaryFolder'
import { openQuestion } from './fileQuestion'
import { askSystem } from './systemChooser'

/** Sets up a desktop whose file chooser saves its arguments, prints something and ends. */
function desktopWithChooser(ending: string) {
  const folder = temporaryFolder()
  const program = join(folder, 'zenity')
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$@" > "\${0%/*}/asked"\n${ending}\n`)
  chmodSync(program, 0o755)
  vi.stubEnv('PATH', `${folder}:/bin`)
  onTestFinished(() => void vi.unstubAllEnvs())
  return { folder, asked: () => readFileSync(join(folder, 'asked'), 'utf8').split('\n') }
}

test.runIf(process.platform === 'linux').each([
  ['the chosen files', `printf '/home/a b.md\\n/home/c.md\\n'`, ['/home/a b.md', '/home/c.md']],
  ['that the person gave up', 'exit 1', []],
  ['nothing when it fails, so that ours is shown', 'exit 255', undefined],
])("the system's chooser answers %s", async (_, ending, chosen) => {
  const { folder, asked } = desktopWithChooser(ending)
  const title = 'Attach "docs"; $(touch made)'
  const filters = [{ name: 'Docs', extensions: ['md', 'txt'] }]
  expect(await askSystem(await openQuestion({ title, filters, defaultPath: folder }))).toEqual(chosen)
  expect(asked()).toEqual(
    expect.arrayContaining([`--title=${title}`, `--filename=${folder}/`, '--file-filter=Docs | *.md *.txt']),
  )
})

import { once } from 'node:events'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'esbuild'
import { expect, test } from 'vitest'
import { startBound } from '../../../../test/support/boundProcess'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { changeText } from './changeText'

test('two processes that add lines to one text lose none', async () => {
  const [folder, program] = [temporaryFolder(), join(temporaryFolder(), 'add.mjs')]
  const file = join(folder, 'a.md')
  const contents = `import { changeText } from './changeText'
    const [file, name] = process.argv.slice(2)
    for (let n = 0; n < 40; n++) await changeText(file, (text = '') => text + name + n + '\\n')`
  await build({
    stdin: { contents, resolveDir: import.meta.dirname },
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
  })
  const add = (name: string) => startBound(process.execPath, [program, file, name], { stdio: 'inherit' })
  await Promise.all([once(add('a'), 'exit'), once(add('b'), 'exit')])
  expect(new Set(readFileSync(file, 'utf8').trim().split('\n')).size).toBe(80)
  expect(readdirSync(folder)).toEqual(['a.md'])
})

test('a change is made again on what an engine has written at the last moment', async () => {
  const file = join(temporaryFolder(), 'a.md')
  let calls = 0
  await changeText(file, (text = '') => {
    // The first call only tells whether there is anything to do.
    if (++calls === 2) writeFileSync(file, 'theirs\n')
    return `${text}ours\n`
  })
  expect(readFileSync(file, 'utf8')).toBe('theirs\nours\n')
})

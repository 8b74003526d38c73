import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createAgentPathEnv } from './agentPathEnv'
import { createExecutableSearch } from './findExecutable'
import { createRipgrepLookup } from './ripgrepBin'

test("the person's own PATH wins over the install folders, and none of it lies in a project", async () => {
  const home = temporaryFolder()
  const env = { PATH: './bin:/usr/bin:', LANG: 'C' }
  const agentPathEnv = createAgentPathEnv({ home, env, nodeBin: '/nvm/bin/node' })
  expect(agentPathEnv()).toEqual({
    LANG: 'C',
    PATH: `/usr/bin:/opt/homebrew/bin:/usr/local/bin:${home}/.local/bin:${home}/.grok/bin:/bin:/usr/sbin:/sbin:/nvm/bin:${home}/.claude/local`,
  })

  const findExecutableOnPathAsync = createExecutableSearch(agentPathEnv)
  const own = join(home, 'own')
  mkdirSync(join(home, '.local/bin'), { recursive: true })
  mkdirSync(join(own, 'tool'), { recursive: true })
  env.PATH = `${own}:${home}`
  writeFileSync(join(home, 'tool'), 'not executable')
  expect(await findExecutableOnPathAsync('tool')).toBe('')
  symlinkSync(process.execPath, join(home, '.local/bin/tool'))
  expect(await findExecutableOnPathAsync('tool')).toBe(join(home, '.local/bin/tool'))
})

test('ripgrep is the chosen program if that can run, else a copy that came along, else the one on PATH', () => {
  const folder = temporaryFolder()
  const lookup = (chosen: string, copies: string[]) =>
    createRipgrepLookup({ env: { NUVRO_RG_BIN: chosen }, bundledCopies: () => copies })()
  expect(lookup(process.execPath, ['/bin/sh'])).toBe(process.execPath)
  expect(lookup(folder, ['/no/such/copy', '/bin/sh'])).toBe('/bin/sh')
  expect(lookup('', [])).toBe('rg')
})

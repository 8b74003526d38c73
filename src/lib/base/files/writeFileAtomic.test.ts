import {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { writeFileAtomic, writeFileAtomicSync } from './writeFileAtomic'

test.each([writeFileAtomic, writeFileAtomicSync])(
  'links, permissions and a failed write (%#)',
  async write => {
    const folder = temporaryFolder()
    const [file, link, taken] = [join(folder, 'file'), join(folder, 'link'), join(folder, 'taken')]
    writeFileSync(file, 'old')
    chmodSync(file, 0o660)
    symlinkSync(file, link)
    await write(link, 'through')
    await write(link, 'instead', { replaceLink: true })
    expect([readFileSync(file, 'utf8'), readFileSync(link, 'utf8')]).toEqual(['through', 'instead'])
    expect(statSync(file).mode & 0o777).toBe(0o660)

    mkdirSync(taken)
    await expect(async () => write(taken, 'text')).rejects.toThrow()
    expect(readdirSync(folder).sort()).toEqual(['file', 'link', 'taken'])
  },
)

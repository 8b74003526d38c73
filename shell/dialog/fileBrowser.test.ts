import { mkdirSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../test/support/temporaryFolder'
import { browseFiles } from './fileBrowser'
import { saveQuestion } from './fileQuestion'

test('a folder that goes while it is shown leaves the person where they can go on', async () => {
  const parent = temporaryFolder()
  const folder = join(parent, 'going')
  mkdirSync(folder)
  const pressed = (button: string) => ({ pressed: button, fields: new URLSearchParams({ path: folder }) })
  const ask = vi
    .fn()
    .mockImplementationOnce(async () => {
      rmdirSync(folder)
      return pressed('filter')
    })
    .mockResolvedValueOnce(pressed('up'))
    .mockResolvedValueOnce({
      pressed: 'choose',
      fields: new URLSearchParams({ path: parent, name: 'new.txt' }),
    })
  const question = await saveQuestion({ defaultPath: folder })
  expect(await browseFiles({ ask }, question)).toEqual([join(parent, 'new.txt')])
})

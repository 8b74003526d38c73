import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createHeldDrafts } from './heldDrafts'
import { createMarkdownStore } from './markdownStore'

test('what a kill left unsaved waits for a start that may open its document', async () => {
  const home = temporaryFolder()
  const [file, folder] = [join(home, 'plan.md'), join(home, 'unsaved')]
  writeFileSync(file, 'One.')
  let isAllowed = false
  const isReadable = async () => isAllowed
  const start = () =>
    createHeldDrafts({
      folder,
      isReadable,
      store: createMarkdownStore({ storeRoot: home, isWritable: isReadable }),
    })

  const killed = start()
  killed.hold(1, { path: file, text: 'One. Two.', replaces: ['One.'] })
  await killed.saveFor()
  await start().saveLeftovers()
  expect(readFileSync(file, 'utf8')).toBe('One.')

  isAllowed = true
  await start().saveLeftovers()
  expect(readFileSync(file, 'utf8')).toBe('One. Two.')
})

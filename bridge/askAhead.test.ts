import { expect, test } from 'vitest'
import { fakeBridge } from '../test/support/fakeIpc'
import { askAhead } from './askAhead'

test('the first question is answered from before it was asked, each further one anew', async () => {
  const { bridge, tarquen, sent } = fakeBridge()
  let owner = 'first'
  bridge.handle('getWindowDraftOwner', () => owner)
  const page = askAhead(tarquen)
  const asked = sent.length
  owner = 'second'

  expect(await page.getWindowDraftOwner()).toBe('first')
  expect(sent).toHaveLength(asked)
  expect(await page.getWindowDraftOwner()).toBe('second')
  // This request was sent ahead, too, and has failed.
  await expect(page.listProjects()).rejects.toThrow('No handler')
})

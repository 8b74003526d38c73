import { expect, test } from 'vitest'
import { sharedApplication } from '../support/application'
import { fakeBridge } from '../support/fakeIpc'

test('the page has the whole bridge, a frame inside it has none', async () => {
  const app = await sharedApplication()
  expect(await app.inPage(tarquen => Object.keys(tarquen))).toEqual(Object.keys(fakeBridge().tarquen))
  expect(await app.page.evaluate('__NUVRO_BENCH__')).toBe(true)
  const frame = await app.page.evaluate(`new Promise(resolve => {
    const frame = document.createElement('iframe')
    frame.onload = () => resolve(typeof frame.contentWindow.tarquen)
    frame.srcdoc = 'a page within the page'
    document.body.append(frame)
  })`)
  expect(frame).toBe('undefined')
})

test('a window is opened on what the page asks for', async () => {
  const app = await sharedApplication()
  await app.inPage(tarquen => tarquen.newWindow({ projectId: 'p1', threadId: 't1' }))
  await expect.poll(() => app.pages()).toHaveLength(2)
  expect(await app.pages()[1]!.evaluate('tarquen.windowTarget')).toEqual({ projectId: 'p1', threadId: 't1' })
})

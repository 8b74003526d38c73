import { expect, test } from 'vitest'
import { desk, hearsKeys, PATIENT } from './desk'

test('two windows pair, swap, come back as a pair, and part again', async () => {
  const { start, save, saved, press, inWindowMenu } = await desk(1100, 800)
  const before = { x: 100, y: 50, width: 900, height: 700 }
  const [left, right] = [0, 500].map(x => ({ x, y: 0, width: 600, height: 800 }))
  const places = () => saved().map(({ bounds }) => bounds)
  save([{ bounds: before, maximized: true }])
  const app = await start()
  await expect
    .poll(saved, PATIENT)
    .toMatchObject([{ bounds: before, maximized: true, projectId: 'vineyard' }])

  await inWindowMenu(app.page, 'p')
  await expect.poll(places, PATIENT).toEqual([left, right])
  const { splitId } = saved()[0]!
  const half = {
    splitId: expect.stringMatching(/^[\da-f-]{36}$/),
    beforeSplit: before,
    projectId: 'vineyard',
  }
  expect(saved()).toMatchObject([half, { ...half, splitId }])

  await expect.poll(app.pages, PATIENT).toHaveLength(2)
  await inWindowMenu(app.pages()[1]!, 's')
  await expect.poll(places, PATIENT).toEqual([right, left])
  await app.quit()

  const again = await start()
  await expect.poll(again.pages, PATIENT).toHaveLength(2)
  await again.pages()[1]!.getByRole('textbox', { name: 'Message' }).waitFor()
  await again.inPage(tarquen => tarquen.getWindowDraftOwner())
  expect(saved()).toMatchObject([
    { bounds: right, splitId },
    { bounds: left, splitId },
  ])
  press('alt+F4')
  await expect.poll(places, PATIENT).toEqual([before])
  expect(saved()[0]).not.toHaveProperty('splitId')
})

test('a new window takes a free cell, is left by a number, and is tiled', async () => {
  const { start, save, saved, press, inWindowMenu, xdotool } = await desk(1600, 1000)
  const places = () => saved().map(({ bounds }) => bounds)
  const corner = { x: 0, y: 0, width: 800, height: 600 }
  save([{ bounds: corner }])
  const app = await start()
  await app.page.getByRole('textbox', { name: 'Message' }).waitFor()
  const first = xdotool('getactivewindow')
  press('ctrl+shift+n')
  await expect.poll(places, PATIENT).toEqual([corner, { x: 800, y: 0, width: 800, height: 500 }])
  await expect.poll(() => app.pages().length, PATIENT).toBe(2)
  expect(await app.pages()[1]!.evaluate('tarquen.windowTarget')).toEqual({
    projectId: 'vineyard',
    fresh: true,
  })

  await hearsKeys(app.pages()[1]!)
  expect(xdotool('getactivewindow')).not.toBe(first)
  press('ctrl+alt+4')
  press('ctrl+alt+1')
  await expect.poll(() => xdotool('getactivewindow'), PATIENT).toBe(first)
  await inWindowMenu(app.page, 't')
  await expect.poll(places, PATIENT).toEqual([0, 800].map(x => ({ x, y: 0, width: 800, height: 1000 })))
})

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { stripedPng } from '../../fakes/pictures'
import { startApplication } from '../../support/application'
import { temporaryFolder } from '../../support/temporaryFolder'

test('an added project gets its team and cards, tells of changes, shows a wide picture, and leaves nothing running', async () => {
  const projectPath = join(temporaryFolder(), 'vineyard')
  mkdirSync(projectPath)
  writeFileSync(join(projectPath, 'wide.png'), stripedPng(3200, 40))
  const source = { kind: 'local', projectPath } as const
  const nuvro = fakeNuvro()
  const app = await startApplication({
    env: { ...nuvro.env, TARQUEN_FAKE_PICK_DIRECTORY: projectPath, CLAUDECODE: '1' },
  })

  await app.inPage(tarquen => tarquen.addProject())
  await expect.poll(() => app.telemetry('feed_setup')).toMatchObject([{ why: 'added', ok: true }])

  const changed = await app.inPage(async (tarquen, source) => {
    const notice = new Promise(resolve => tarquen.onFeedChanged(resolve))
    await tarquen.feedWatch({ source })
    const [card] = (await tarquen.feedCards({ source })).data!.cards
    const { ok } = await tarquen.feedReact({ source, cardId: card!.id, emoji: '👍' })
    return ok && notice
  }, source)
  expect(changed).toEqual({ key: `local:${projectPath}` })

  const wide = await app.inPage((tarquen, source) => tarquen.feedImage({ source, ref: 'wide.png' }), source)
  const png = Buffer.from(wide.data!.url.replace('data:image/png;base64,', ''), 'base64')
  expect([png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual([1600, 20])

  nuvro.fail({ 'feed ping': 'hangs' })
  await app.inPage((tarquen, source) => tarquen.feedPingStream({ source, streamId: 'round' }), source)
  await expect.poll(() => nuvro.calls().some(({ args }) => args[1] === 'ping')).toBe(true)
  expect(await app.quit()).toBe(0)
})

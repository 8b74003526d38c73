import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeStudioScript, installMusicTools } from '../../../../test/fakes/studio/musicTools'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createStudioBridge, type StudioBridgeNeeds } from './studioBridge'

function studioAtWork(needs: Partial<StudioBridgeNeeds> = {}) {
  const home = temporaryFolder()
  installMusicTools(home)
  const [env, stateFolder] = [{ PATH: process.env.PATH }, join(home, 'state')]
  return { home, studio: createStudioBridge({ home, env, stateFolder, script: fakeStudioScript, ...needs }) }
}

test('one request runs at a time, and the script’s answers go on as they come', async () => {
  const { studio, home } = studioAtWork()
  expect(
    await Promise.all([studio({ op: 'variation', trackName: 'Bass', slot: 0 }), studio({ op: 'inspect' })]),
  ).toMatchObject([
    { ok: true, takeId: 'take-1' },
    { error: 'Studio is finishing your last action. Try again in a moment.' },
  ])
  expect(await studio({ op: 'keep', takeId: 'other' })).toEqual({ ok: false, error: 'That take is gone.' })
  rmSync(join(home, 'Music/Nuvro/Tools/sound_bank.py'))
  expect((await studio({ op: 'inspect' })).error).toMatch(/^Your local music tools are not installed\./)
})

test.each([
  [{ op: 'play' }, {}, 'Unknown Studio action.'],
  [{ misbehaves: 'crashes' }, {}, 'Studio could not finish.'],
  [{ misbehaves: 'hangs' }, { timeoutMs: 200 }, 'Studio could not finish.'],
  [{ misbehaves: 'chats' }, {}, 'Studio returned an unreadable result.'],
  [{}, { script: '/nowhere.py' }, 'Studio could not start.'],
])('%j with %j fails, and leaves Studio free', async (fields, needs, error) => {
  const { studio } = studioAtWork(needs)
  for (const _attempt of [1, 2]) expect((await studio({ op: 'inspect', ...fields })).error).toContain(error)
})

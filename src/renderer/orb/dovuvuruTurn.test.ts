import { expect, onTestFinished, test, vi } from 'vitest'
import { createFakeMain } from '../../../test/page/fakeMain'
import { createChats } from '../chat/model'
import { createNavigation, nowhere } from '../frame/navigation/navigation'
import { createDovuvuru } from './dovuvuruTurn'

function orbAtWork() {
  const main = createFakeMain()
  const chats = createChats(main.openWindow(1))
  onTestFinished(chats.close)
  const navigation = createNavigation({ ...nowhere, mainView: 'chat', projectId: 'p' })
  const archive = vi.fn().mockResolvedValue(true)
  const { runDovuvuruTurn } = createDovuvuru({
    chats,
    navigation,
    archive,
    findProject: id => ({ id, name: 'Garden', path: '/p' }),
    engineDefaults: () => ({ backend: 'claude' }),
  })
  return { main, chats, navigation, archive, runDovuvuruTurn }
}

test('a run in the background leaves the person where they are, and is archived', async () => {
  const { main, navigation, archive, runDovuvuruTurn } = orbAtWork()
  const onBackgroundResult = vi.fn()
  const history = [{ q: 'Beans?', a: 'Yes.' }]
  const run = runDovuvuruTurn('Sow them', undefined, {
    background: true,
    label: 'Sow Beans!',
    history,
    onBackgroundResult,
  })
  const turn = await vi.waitUntil(() => main.turns[0])
  expect(turn.message).toMatch(/User asked: Beans\?\nYou answered: Yes\.\n\nSow them$/)
  turn.say({ type: 'result', result: 'Sown.\nOPTIONS: [water]' })
  turn.end()
  await run
  expect([onBackgroundResult.mock.calls, archive.mock.calls]).toEqual([
    [['Sown.\nOPTIONS: ["water"]']],
    [['p', 'desk_p_dovuvuru_bg_sow-beans']],
  ])
  expect(navigation.state.getState().place.mainView).toBe('chat')
})

test('an answer that the person did not wait for does not fetch them back', async () => {
  const { main, navigation, runDovuvuruTurn } = orbAtWork()
  const run = runDovuvuruTurn('How are the beans?')
  const turn = await vi.waitUntil(() => main.turns[0])
  expect(navigation.state.getState().place.mainView).toBe('dovuvuru')
  navigation.go({ mainView: 'chat' })
  turn.say({ type: 'result', result: 'Dry.' })
  turn.end()
  expect(await run).toBe('Dry.')
  expect(navigation.state.getState().place.mainView).toBe('chat')
})

test('a command that waited and was taken back does not keep the stage waiting', async () => {
  const { main, chats, runDovuvuruTurn } = orbAtWork()
  void runDovuvuruTurn('Sow beans')
  const turn = await vi.waitUntil(() => main.turns[0])
  const second = runDovuvuruTurn('Water them')
  await vi.waitUntil(() => chats.state.getState().queuedByThread.desk_p_dovuvuru)
  chats.cancelQueued('desk_p_dovuvuru')
  turn.end()
  expect(await second).toBe('You took that back before I began.')
})

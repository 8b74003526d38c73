import { expect, test } from 'vitest'
import { type ChatHooks, joinHooks } from './neighbours'

const turn = { projectId: 'garden', threadId: 't_1', userText: 'Water?', history: [] }
const joined = (...areas: ChatHooks[]) => joinHooks(() => areas)

test('each area surrounds the prompt that the one before has made', async () => {
  const before = (words: string): ChatHooks => ({ surroundPrompt: async text => `${words} ${text}` })
  const { surroundPrompt } = joined(before('Task.'), {}, before('Team.'))
  expect(await surroundPrompt('Water?', turn)).toBe('Team. Task. Water?')
})

test('an area that fails keeps no other from hearing of a turn', async () => {
  const heard: string[] = []
  const { turnSaved } = joined(
    {
      turnSaved() {
        throw new Error('broken')
      },
    },
    { turnSaved: async ({ text }) => void heard.push(text) },
  )
  await expect(turnSaved({ ...turn, text: 'At dawn.' })).rejects.toThrow('broken')
  expect(heard).toEqual(['At dawn.'])
})

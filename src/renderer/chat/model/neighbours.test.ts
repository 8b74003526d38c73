import { expect, test } from 'vitest'
import { type ChatHooks, joinHooks } from './neighbours'

const turn = { projectId: 'garden', threadId: 't_1', userText: 'Water?', request: 'Water?', history: [] }
const joined = (...areas: ChatHooks[]) => joinHooks(() => areas)

test('what the areas tell of a turn is written into one prompt; an engine’s own command gets none of it', async () => {
  const note = (words: string): ChatHooks => ({ noteFor: async () => words })
  const writePrompt: ChatHooks['writePrompt'] = async ({ request }, notes) => ({
    text: [...notes, request].join(' '),
  })
  const { promptFor } = joined(note('Task.'), { writePrompt }, note(''), note('Team.'))
  expect(await promptFor(turn)).toEqual({ text: 'Task. Team. Water?' })
  expect(await promptFor({ ...turn, request: '/compact' })).toEqual({ text: '/compact' })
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

import { expect, test } from 'vitest'
import type { Message } from '../../../types'
import { spokenWords } from './spokenWords'

test('a question on a card is heard with its answers', () => {
  const options = ['Tonight', 'On Monday'].map(label => ({ label, description: '' }))
  const choices = [{ question: 'When shall I water?', header: '', multiSelect: false, options }]
  const reply = {
    text: '| Bed | Soil |\n|---|:-:|\n| Roses | *dry* |',
    toolCalls: [{ label: 'Question', done: true, choices }],
  }
  expect(spokenWords(reply as Message)).toBe('Bed, Soil\nRoses, dry\nWhen shall I water?\nTonight, On Monday')
})

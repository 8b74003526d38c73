import { expect, test, vi } from 'vitest'
import { setPlanMode } from '../model/planMode'
import { planReply } from '../tools/labels/plan'
import { sendReply } from './sendReply'

vi.mock('../model/planMode', () => ({ setPlanMode: vi.fn() }))

test('a button of the engine ends no planning with the words that consent to a plan', async () => {
  const [chats, consent] = [{ send: vi.fn() }, planReply()]
  await sendReply(chats, { ...consent, label: 'Tell me more' }, 'p', 't')
  expect(setPlanMode).not.toHaveBeenCalled()
  await sendReply(chats, consent, 'p', 't')
  expect(setPlanMode).toHaveBeenCalledWith('t', false)
})

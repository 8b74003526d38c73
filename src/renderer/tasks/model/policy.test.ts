import { expect, test, vi } from 'vitest'
import { createPolicy } from './policy'

test('what is switched off in one window ends in the others, and stays off', () => {
  const heard: ((event: { key: string }) => void)[] = []
  vi.stubGlobal('addEventListener', (_type: string, hear: (typeof heard)[0]) => heard.push(hear))
  let stored = JSON.stringify({ autoApprove: true })
  const storage = {
    read: () => stored,
    write(_key: string, value: string) {
      stored = value
    },
  }
  const [one, other] = [createPolicy(storage), createPolicy(storage)]
  other.setState({ autoApprove: false })
  heard[0]!({ key: 'tarquen:task-policy:v1' })
  expect(one.getState().autoApprove).toBe(false)
  one.setState({ timebox: '1 hour' })
  expect(createPolicy(storage).getState()).toMatchObject({ autoApprove: false, timebox: '1 hour' })
})

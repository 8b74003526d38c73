import { expect, test } from 'vitest'
import type { Result, UpdateStatus } from '../../types'
import { createUpdatePrompt, isOffered, type UpdatePromptNeeds } from './updateOffer'

const downloaded = (version: string) => ({ status: 'downloaded', downloadedVersion: version }) as UpdateStatus

function openWindow({ install = async (): Promise<Result> => ({ ok: true }) } = {}) {
  const kept = new Map<string, string>()
  let push: (status: UpdateStatus) => void = () => {}
  const needs: UpdatePromptNeeds = {
    tarquen: {
      getUpdateStatus: async () => downloaded('1.2.3'),
      onUpdateEvent: listener => {
        push = listener
        return () => {}
      },
      installUpdate: install,
    },
    storage: { read: key => kept.get(key) ?? null, write: (key, value) => void kept.set(key, value) },
  }
  const prompt = createUpdatePrompt(needs)
  return {
    needs,
    prompt,
    push: (status: UpdateStatus) => push(status),
    offered: () => isOffered(prompt.store.getState()),
  }
}

test('a version put off stays away, also after a reload; the next one is offered', async () => {
  const { needs, prompt, push, offered } = openWindow()
  prompt.follow()
  await expect.poll(offered).toBe(true)
  prompt.dismiss()
  expect(offered()).toBe(false)

  const reloaded = createUpdatePrompt(needs)
  reloaded.follow()
  await expect.poll(() => reloaded.store.getState().status).toBeDefined()
  expect(isOffered(reloaded.store.getState())).toBe(false)
  push(downloaded('1.2.4'))
  expect(isOffered(reloaded.store.getState())).toBe(true)
})

test.each([
  ['a refusal', async () => ({ ok: false }), 'No update is ready to install.'],
  ['a failure', () => Promise.reject(new Error('Disk full.')), 'Disk full.'],
])('%s stays under the prompt until there is a new download', async (_, install, error) => {
  const { prompt, push } = openWindow({ install })
  prompt.follow()
  await prompt.install()
  expect(prompt.store.getState()).toMatchObject({ error, isInstalling: false })
  push(downloaded('1.2.4'))
  expect(prompt.store.getState().error).toBe('')
})

import { expect, test } from 'vitest'
import { startApplication } from '../support/application'

test('the page runs no foreign script, and hears but does not locate the person', async () => {
  const { page } = await startApplication()
  const document = await page.reload()
  const headers = await document!.headersArray()
  expect(headers.filter(({ name }) => /^content-security-policy$/i.test(name))).toHaveLength(1)
  const injected = `document.body.append(Object.assign(document.createElement('script'), { text: 'foreign = 1' }))`
  expect(await page.evaluate(`${injected}; typeof foreign`)).toBe('undefined')

  const states = `Promise.all(['microphone', 'geolocation'].map(async name =>
    (await navigator.permissions.query({ name })).state))`
  expect(await page.evaluate(states)).toEqual(['granted', 'denied'])
})

test('what runs code waits for the person, in a window that no page can answer', async () => {
  const app = await startApplication()
  const ask = () => app.inPage(tarquen => tarquen.runMissionBlock({ prompt: 'tidy up' })).catch(String)

  const refused = ask()
  const question = await app.otherWindow('Allow Nuvro action?')
  expect(app.windows()).toContain('Allow Nuvro action?')
  expect(await question.getByRole('button').allInnerTexts()).toEqual(['Allow once', 'Cancel'])
  // The window is gone before the key is up again.
  await question.keyboard.press('Escape').catch(() => {})
  expect(await refused).toMatchObject({ ok: false, code: 'human_intent_required' })

  const allowed = ask()
  const again = await app.otherWindow('Allow Nuvro action?')
  await again.getByRole('button', { name: 'Allow once' }).click({ noWaitAfter: true })
  expect(await allowed).not.toMatchObject({ code: 'human_intent_required' })
})
